import { InlineField } from '../app/inline-field.tsx'

interface NameFieldProps {
  id: string
  label: string
  /** Returns whether the space or page was created. */
  create: (name: string) => Promise<boolean>
  onClose: () => void
}

/** A field for the name of a new space or page, which Enter creates. */
export function NameField({ label, create, ...field }: NameFieldProps) {
  return (
    <InlineField
      {...field}
      label={label}
      placeholder={label}
      text=""
      onSave={async ({ text }) => !text.trim() || create(text.trim())}
      needsEnter
      className="h-7 px-2"
    />
  )
}
