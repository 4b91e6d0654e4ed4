/*
 * Shows the row in which a property is added to a page: a field for the key with suggestions, and
 * one for the value. Both texts live here until they are committed, and the caller does the
 * saving. Picking a key leads on to the value, where Enter commits and Escape cancels.
 */
import { X } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { Button } from '../../ui/button.tsx'
import { TextField } from '../../ui/fields/field.tsx'
import { SuggestBox } from '../../ui/fields/suggest-box.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { keyOf } from './property-rules.ts'

const TEXTS = {
  en: {
    keyLabel: 'Key of the new property',
    key: 'key',
    valueLabel: 'Value of the new property',
    value: 'value',
    add: 'Add',
    cancel: 'Cancel',
  },
  zh: {
    keyLabel: '新属性的名称',
    key: '名称',
    valueLabel: '新属性的值',
    value: '值',
    add: '添加',
    cancel: '取消',
  },
}

interface NewPropertyProps {
  /** The properties that can be added. */
  keys: string[]
  /**
   * Gets a key out of `keys`, and a value that is trimmed and not empty.
   */
  onCommit: (key: string, value: string) => void
  onCancel: () => void
}

export function NewProperty({ keys, onCommit, onCancel }: NewPropertyProps) {
  const texts = TEXTS[useLanguage()]
  const [typed, setTyped] = useState('')
  const [value, setValue] = useState('')
  const valueField = useRef<HTMLInputElement>(null)
  // Set only when the typed text is a whole key. With "status" and "source" to choose from, "s"
  // suggests both but leaves this undefined, so "Add" stays disabled until one is complete.
  const key = keys.find((known) => known === typed.toLowerCase())
  // The text may stand anywhere in a key: "at" finds "status". An empty text fits all keys.
  const fitting = keys.filter((known) => known.includes(typed.toLowerCase()))

  // Enter gets here even while the button is disabled, so the same conditions are checked again.
  const commit = () => key && value.trim() && onCommit(key, value.trim())

  // Serves the value field only. The key field reports these keys through `onSubmit` and
  // `onEscape`.
  function press(event: KeyboardEvent) {
    if (event.key === 'Escape') onCancel()
    if (event.key === 'Enter') commit()
  }
  return (
    <div className="flex items-center gap-1.5">
      <SuggestBox
        label={texts.keyLabel}
        placeholder={texts.key}
        autoFocus
        opensOnFocus
        text={typed}
        onType={(text) => setTyped(keyOf(text))}
        // If nothing fits what was typed, all possible properties are offered.
        items={fitting.length > 0 ? fitting : keys}
        prefersFirst={typed !== '' && fitting.length > 0}
        keyOf={(known) => known}
        onPick={(known) => {
          // The picked key is complete, so the user can go straight on to the value.
          setTyped(known)
          valueField.current!.focus()
        }}
        onSubmit={commit}
        onEscape={onCancel}
        className="w-30 shrink-0 font-mono"
      >
        {(known) => <span className="font-mono">{known}</span>}
      </SuggestBox>
      <TextField
        ref={valueField}
        label={texts.valueLabel}
        hideLabel
        placeholder={texts.value}
        value={value}
        onChange={(event) => setValue(event.target.value)}
        onKeyDown={press}
        className="flex-1"
      />
      <Button disabled={!key || !value.trim()} onClick={commit}>
        {texts.add}
      </Button>
      <IconButton label={texts.cancel} icon={<X size={14} />} onClick={onCancel} />
    </div>
  )
}
