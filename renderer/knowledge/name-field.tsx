import { useEffect, useRef, useState } from 'react'

type Kind = 'space' | 'page'

/** What was typed and has not become anything yet; a press elsewhere closes the field, and nothing is lost by it. */
const drafts: Record<Kind, string> = { space: '', page: '' }

interface NameFieldProps {
  kind: Kind
  placeholder: string
  /** Answers whether it is there now. */
  create: (name: string) => Promise<boolean>
  onClose: () => void
}

/** Names something new. Enter creates it. */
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
    const isThere = await create(name)
    setBusy(false)
    if (!isThere) return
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
        if (event.key === 'Escape') onClose()
      }}
      className="h-7 w-full rounded-md border border-ink/45 bg-card px-2 text-base text-ink outline-3 outline-ink/10"
    />
  )
}
