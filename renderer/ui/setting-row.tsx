import { type ReactNode, useId } from 'react'

interface SettingRowProps {
  title: ReactNode
  subtitle?: ReactNode
  /** The control. It stands beside the text, or below it if the row is too narrow. Give it the row's title as its label. */
  children?: ReactNode
  /** Content over the whole width, below the text. */
  below?: ReactNode
}

/** A row of a card: a setting, or somebody or something in a list. Rows have lines between them. */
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
      <div className="flex flex-wrap items-start justify-between gap-x-6 gap-y-2">
        <div className="min-w-0 flex-1 basis-56 wrap-anywhere">
          <p id={id} className="font-medium text-ink">
            {title}
          </p>
          {subtitle && (
            <p id={`${id}-more`} className="mt-0.5 text-sm text-pretty text-muted">
              {subtitle}
            </p>
          )}
        </div>
        {children && <div className="flex max-w-full shrink-0 items-center gap-2">{children}</div>}
      </div>
      {below}
    </div>
  )
}
