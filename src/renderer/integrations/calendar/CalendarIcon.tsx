const DAY_SQUARES = [11, 15].flatMap(y => [7, 11, 15].map(x => `M${x} ${y}h2v2h-2z`)).join('')

export const CalendarIcon = ({ className = 'lucide' }: { className?: string }) => (
  <svg
    className={className}
    width="24"
    height="24"
    viewBox="0 0 24 24"
    fill="currentColor"
    aria-hidden="true"
  >
    <path
      fillRule="evenodd"
      d="M7 2h2v2h6V2h2v2h1a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3h1zM4.75 8.5V19c0 .7.55 1.25 1.25 1.25h12c.7 0 1.25-.55 1.25-1.25V8.5z"
    />
    <path d={DAY_SQUARES} />
  </svg>
)
