import { type ReactNode, useId } from 'react'

interface SettingRowProps {
  title: string
  subtitle?: ReactNode
  /** The control beside the text, named like the row. */
  children?: ReactNode
  /** What takes the whole width under the text. */
  below?: ReactNode
}

export function SettingRow({ title, subtitle, children, below }: SettingRowProps) {
  const id = useId()
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out like this
    <div
      role="group"
      aria-labelledby={id}
      aria-describedby={subtitle ? `${id}-more` : undefined}
      className="py-3"
    >
      <div className="flex items-start justify-between gap-6">
        <div className="min-w-0 flex-1">
          <p id={id} className="font-medium text-ink">
            {title}
          </p>
          {subtitle && (
            <p id={`${id}-more`} className="mt-0.5 text-sm text-pretty text-muted">
              {subtitle}
            </p>
          )}
        </div>
        {children && <div className="flex max-w-3/5 shrink-0 items-center gap-2">{children}</div>}
      </div>
      {below}
    </div>
  )
}
