import { useEffect, useRef, useState } from 'react'

type Kind = 'space' | 'page'

/** The names that were typed but not created yet. A click elsewhere closes the field, which shows the name again next time. */
const drafts: Record<Kind, string> = { space: '', page: '' }

/** Whether a name was typed but not created. The field is then open when the user comes back from another screen. */
export const hasDraft = (kind: Kind) => drafts[kind].trim() !== ''

interface NameFieldProps {
  kind: Kind
  placeholder: string
  /** Returns whether the space or page was created. */
  create: (name: string) => Promise<boolean>
  onClose: () => void
}

/** A field for the name of a new space or page, which Enter creates. */
export function NameField({ kind, placeholder, create, onClose }: NameFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  const [isBusy, setBusy] = useState(false)

  useEffect(() => {
    field.current!.focus()
    field.current!.select()
  }, [])

  async function submit() {
    const name = drafts[kind].trim()
    if (isBusy) return
    if (!name) return onClose()
    setBusy(true)
    const isCreated = await create(name)
    setBusy(false)
    if (!isCreated) return
    drafts[kind] = ''
    onClose()
  }

  return (
    <input
      ref={field}
      aria-label={placeholder}
      placeholder={placeholder}
      defaultValue={drafts[kind]}
      readOnly={isBusy}
      onChange={(event) => {
        drafts[kind] = event.target.value
      }}
      onBlur={() => !isBusy && onClose()}
      onKeyDown={(event) => {
        if (event.key === 'Enter') void submit()
        if (event.key !== 'Escape') return
        drafts[kind] = ''
        onClose()
      }}
      className="h-7 w-full rounded-md border border-ink/45 bg-card px-2 text-base text-ink outline-3 outline-ink/10"
    />
  )
}
