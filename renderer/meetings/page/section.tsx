import type { ReactNode } from 'react'

/** Where the chips at the top of the page lead. */
export type SectionName = 'summary' | 'notes' | 'actions' | 'transcript'

export const sectionId = (name: SectionName) => `meeting-${name}`

interface SectionProps {
  name?: SectionName
  title: ReactNode
  /** At the end of the title's line. */
  aside?: ReactNode
  children: ReactNode
}

/** A part of the meeting's page. What only shows under the pointer goes by the class `group`. */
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
