// Shows that something is running. For content that loads for the first time, use `Skeleton`.

/** Without a `label`, screen readers skip the spinner, so the text beside it has to say what is running. */
export function Spinner({ size = 14, label }: { size?: number; label?: string }) {
  return (
    <svg
      viewBox="0 0 16 16"
      width={size}
      height={size}
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      strokeLinecap="round"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={label ? undefined : true}
      className="shrink-0 animate-spin"
    >
      <circle cx="8" cy="8" r="6.5" strokeOpacity="0.2" />
      <path d="M8 1.5A6.5 6.5 0 0 1 14.5 8" />
    </svg>
  )
}
