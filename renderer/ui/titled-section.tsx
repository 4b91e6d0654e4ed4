import type { ReactNode } from 'react'

/** A part of a screen with a heading. `aside` stands to the right of it. */
export function TitledSection({
  label,
  icon,
  aside,
  children,
}: {
  label: string
  icon?: ReactNode
  aside?: ReactNode
  children: ReactNode
}) {
  return (
    <section aria-label={label}>
      <header className="mb-2.5 flex flex-wrap items-baseline justify-between gap-x-4">
        <h2 className="flex items-baseline gap-2 text-lg font-semibold text-ink">
          {icon && <span className="self-center">{icon}</span>}
          {label}
        </h2>
        <span className="text-sm text-faint">{aside}</span>
      </header>
      {children}
    </section>
  )
}
