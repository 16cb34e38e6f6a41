/** One tile of the brand's laid brick: place, size and colour of each stone. */
const STONES = [
  [1.5, 1.5, 21, 9, 'violet'],
  [1.5, 13.5, 21, 9, 'violet'],
  [25.5, 1.5, 9, 21, 'maroon'],
  [37.5, 1.5, 9, 21, 'violet'],
  [1.5, 25.5, 9, 21, 'azure'],
  [13.5, 25.5, 9, 21, 'violet'],
  [25.5, 25.5, 21, 9, 'violet'],
  [25.5, 37.5, 21, 9, 'violet'],
] as const

export const WeaveBackground = () => (
  <svg className="weave" aria-hidden="true">
    <defs>
      <pattern id="weave" width="48" height="48" patternUnits="userSpaceOnUse" patternTransform="rotate(45) scale(1.5)">
        <g opacity=".065">
          {STONES.map(([x, y, width, height, color]) => (
            <rect key={`${x} ${y}`} x={x} y={y} width={width} height={height} rx="1.5" fill={`var(--${color})`} />
          ))}
        </g>
      </pattern>
    </defs>
    <rect width="100%" height="100%" fill="url(#weave)" />
  </svg>
)
