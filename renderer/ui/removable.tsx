/*
 * Shows a chosen item as a small label with its name and a cross, and offers the cross on its own
 * for other layouts. Neither component keeps state: a click only calls `onRemove`, and the item
 * stays until the caller stops rendering it.
 */
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { textIn } from '../../src/shared/interface-language.ts'
import { useLanguage } from './language.ts'

/** An item that the user has chosen, such as a document, with a button to remove it again. */
export function Removable({
  name,
  icon,
  onRemove,
}: {
  name: string
  icon?: ReactNode
  onRemove: () => void
}) {
  return (
    <span className="inline-flex h-7.5 max-w-full min-w-0 items-center gap-1.5 rounded-md bg-ink/6 pr-1 pl-2.5 text-ink">
      {icon}
      <span title={name} className="truncate">
        {name}
      </span>
      <RemoveButton name={name} onRemove={onRemove} />
    </span>
  )
}

export function RemoveButton({
  name,
  title,
  onRemove,
}: {
  name: string
  /**
   * Only the hover text. Screen readers get the label made from `name`, with or without it.
   */
  title?: string
  onRemove: () => void
}) {
  const language = useLanguage()
  return (
    <button
      type="button"
      title={title}
      aria-label={textIn(language, { en: `Remove ${name}`, zh: `移除 ${name}` })}
      onClick={onRemove}
      className="grid size-5 shrink-0 place-items-center rounded-sm text-muted transition-colors hover:bg-ink/8 hover:text-ink"
    >
      <X size={12} />
    </button>
  )
}
