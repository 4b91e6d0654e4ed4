import { type ReactNode, useId } from 'react'
import { useLanguage } from '../ui/language.ts'
import { PROBLEMS, type SavedProblem } from './saved-settings.ts'
import { type SettingsPlace, useSettingsPlace } from './show-settings.ts'

interface SettingsCardProps {
  title: string
  intro?: ReactNode
  /** Set when other screens have a link to this card. */
  place?: SettingsPlace
  /** Shown as a sentence below the rows. */
  problem?: SavedProblem | null
  /** Rows, with lines between them. */
  children?: ReactNode
}

export function SettingsCard({ title, intro, place, problem, children }: SettingsCardProps) {
  const heading = useId()
  const language = useLanguage()
  return (
    <section
      ref={useSettingsPlace(place)}
      id={place}
      tabIndex={-1}
      aria-labelledby={heading}
      className="scroll-mt-4 rounded-lg border border-line bg-card px-5 pt-4 pb-2 shadow-card outline-none"
    >
      <h2 id={heading} className="text-lg font-semibold text-ink">
        {title}
      </h2>
      {intro && <p className="mt-1 text-pretty text-muted">{intro}</p>}
      {problem !== 'unread' && <div className="mt-1 divide-y divide-line">{children}</div>}
      <div role="alert">
        {problem && (
          <p ref={bringIntoView} className="py-2 text-danger">
            {PROBLEMS[language][problem]}
          </p>
        )}
      </div>
    </section>
  )
}

/** The card may be higher than the window, and the line at its end would not be seen. */
const bringIntoView = (line: HTMLElement | null) => line?.scrollIntoView({ block: 'nearest' })
