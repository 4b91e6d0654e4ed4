/*
 * Shows the title and the text of the add form. Both values live in the useAddForm store and not
 * in this component, so they outlast it. Typing in either field also clears the form's error, and
 * isBusy makes both read-only.
 */
import { TextArea, TextField } from '../../ui/fields/field.tsx'
import { useLanguage } from '../../ui/language.ts'
import { useAddForm } from './add-form.ts'

const TEXTS = {
  en: {
    title: 'Title',
    titleHint: 'Title (optional)',
    text: 'Text',
    textHint: 'Paste or type the text to remember…',
  },
  zh: { title: '标题', titleHint: '标题（可不填）', text: '文字', textHint: '粘贴或输入要记住的文字…' },
}

export function TextTab({ isBusy }: { isBusy: boolean }) {
  // Without a selector, a change anywhere in the form's store renders both fields.
  const { title, text } = useAddForm()
  const texts = TEXTS[useLanguage()]
  return (
    <div className="grid gap-3">
      <TextField
        label={texts.title}
        hideLabel
        placeholder={texts.titleHint}
        value={title}
        readOnly={isBusy}
        onChange={(event) => useAddForm.setState({ title: event.target.value, error: null })}
      />
      <TextArea
        label={texts.text}
        hideLabel
        placeholder={texts.textHint}
        rows={7}
        value={text}
        readOnly={isBusy}
        onChange={(event) => useAddForm.setState({ text: event.target.value, error: null })}
      />
    </div>
  )
}
