// Ombrel's logo: three short bars for voices, and a long one for the text that is kept of them.

const VOICES = [
  { x: 2.25, height: 7 },
  { x: 7, height: 13 },
  { x: 11.75, height: 9 },
]

export function Logo({ size = 24, className }: { size?: number; className?: string }) {
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} className={className} aria-hidden="true">
      {VOICES.map(({ x, height }) => (
        <rect
          key={x}
          x={x}
          y={12 - height / 2}
          width="3"
          height={height}
          rx="1.5"
          fill="rgb(var(--c-accent))"
        />
      ))}
      <rect x="16.5" y="2" width="4" height="20" rx="2" fill="rgb(var(--c-ink))" />
    </svg>
  )
}
