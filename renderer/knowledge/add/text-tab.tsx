import { TextArea, TextField } from '../../ui/fields/field.tsx'
import { useAddForm } from './add-form.ts'

export function TextTab({ isBusy }: { isBusy: boolean }) {
  const { title, text } = useAddForm()
  return (
    <div className="grid gap-3">
      <TextField
        label="Title"
        hideLabel
        placeholder="Title (optional)"
        value={title}
        disabled={isBusy}
        onChange={(event) => useAddForm.setState({ title: event.target.value, error: null })}
      />
      <TextArea
        label="Text"
        hideLabel
        placeholder="Paste or type the text to remember…"
        rows={7}
        value={text}
        disabled={isBusy}
        onChange={(event) => useAddForm.setState({ text: event.target.value, error: null })}
      />
    </div>
  )
}
