const ROWS = 8

const numbersTo = (count: number) => Array.from({ length: count }, (_, index) => index)

/** Placeholder rows of a table's first load. */
export const TableSkeleton = ({ columns }: { columns: number }) =>
  numbersTo(ROWS).map((row) => (
    <tr key={row} aria-hidden>
      {numbersTo(columns).map((column) => (
        <td key={column}>
          <span
            className="k-bar block"
            style={{ width: `${45 + ((7 * row + 13 * column) % 45)}%`, animationDelay: `${row * 60}ms` }}
          />
        </td>
      ))}
    </tr>
  ))
