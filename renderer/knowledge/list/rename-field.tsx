import { textIn } from '../../../src/shared/interface-language.ts'
import { InlineField } from '../../ui/fields/inline-field.tsx'
import { useLanguage } from '../../ui/language.ts'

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
      label={textIn(useLanguage(), { en: `New title of ${title}`, zh: `${title} 的新标题` })}
      initial={title}
      onFocus={(event) => event.currentTarget.select()}
      className="-mx-1 px-1 text-base font-medium"
    />
  )
}
