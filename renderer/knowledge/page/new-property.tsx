import { X } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { Button } from '../../ui/button.tsx'
import { TextField } from '../../ui/field.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { isSubmitEnter } from '../../ui/submit-enter.ts'
import { isNewKey, keyOf } from './property-rules.ts'

interface NewPropertyProps {
  onCommit: (key: string, value: string) => void
  onCancel: () => void
}

export function NewProperty({ onCommit, onCancel }: NewPropertyProps) {
  const [key, setKey] = useState('')
  const [value, setValue] = useState('')
  const isValid = isNewKey(key) && value.trim() !== ''
  const commit = () => isValid && onCommit(key, value.trim())

  function press(event: KeyboardEvent) {
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) onCancel()
    if (isSubmitEnter(event)) commit()
  }
  return (
    <div className="flex items-center gap-1.5">
      <TextField
        label="Key of the new property"
        hideLabel
        placeholder="key"
        autoFocus
        value={key}
        onChange={(event) => setKey(keyOf(event.target.value))}
        onKeyDown={press}
        className="w-30 shrink-0 font-mono"
      />
      <TextField
        label="Value of the new property"
        hideLabel
        placeholder="value"
        value={value}
        onChange={(event) => setValue(event.target.value)}
        onKeyDown={press}
        className="flex-1"
      />
      <Button disabled={!isValid} onClick={commit}>
        Add
      </Button>
      <IconButton label="Cancel" icon={<X size={14} />} onClick={onCancel} />
    </div>
  )
}
