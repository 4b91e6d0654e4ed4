import { InlineField } from '../../ui/fields/inline-field.tsx'

interface RenameFieldProps {
  title: string
  onCommit: (title: string) => void
  onCancel: () => void
}

/** The field in which a page is renamed, in the place of its title. */
export function RenameField({ title, ...ways }: RenameFieldProps) {
  return (
    <InlineField
      {...ways}
      data-rename
      label={`New title of ${title}`}
      initial={title}
      onFocus={(event) => event.currentTarget.select()}
      className="-mx-1 text-base font-medium"
    />
  )
}
