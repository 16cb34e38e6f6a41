export const BrandMark = () => (
  <div className="k-brand" role="img" aria-label="KESTAV">
    <svg width="40" height="40" viewBox="0 0 40 40" aria-hidden="true">
      <defs>
        <linearGradient id="kestav-mark" x1="0" y1="0" x2="1" y2="1">
          <stop stopColor="var(--maroon)" />
          <stop offset="1" stopColor="var(--violet-strong)" />
        </linearGradient>
      </defs>
      <rect x="1" y="1" width="38" height="38" rx="11" fill="url(#kestav-mark)" />
      <path
        d="M13.5 11v18M27 11.5 18.5 20 27 28.5"
        fill="none"
        stroke="white"
        strokeWidth="3.4"
        strokeLinecap="round"
        strokeLinejoin="round"
      />
    </svg>
    <div>
      <b>KESTAV</b>
      <small>نظام الإدارة المتكاملة</small>
    </div>
  </div>
)
