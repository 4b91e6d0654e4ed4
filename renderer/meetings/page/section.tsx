import type { ReactNode } from 'react'

/** The sections to which the buttons at the top of the page lead. */
export type SectionName = 'summary' | 'notes' | 'actions' | 'transcript'

export const sectionId = (name: SectionName) => `meeting-${name}`

interface SectionProps {
  name?: SectionName
  title: ReactNode
  /** Shown at the right end of the line with the title. */
  aside?: ReactNode
  children: ReactNode
}

/** A section of the meeting's page. Buttons that only appear while the pointer is over the section use its class `group`. */
export function Section({ name, title, aside, children }: SectionProps) {
  return (
    <section id={name && sectionId(name)} tabIndex={-1} className="group mt-9 scroll-mt-5 outline-none">
      <header className="mb-2 flex min-h-6 items-center justify-between gap-4">
        <h2 className="text-lg font-semibold text-ink">{title}</h2>
        <div className="flex shrink-0 items-center gap-1 text-sm text-faint [&>button]:last:-mr-1.5">
          {aside}
        </div>
      </header>
      {children}
    </section>
  )
}
