// A field that searches or filters what is shown. Escape and the button with the cross clear it.

import { Search, X } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { OWN_ESCAPE } from '../behaviour/own-escape.ts'
import { classes } from '../classes.ts'
import { IconButton } from '../icon-button.tsx'
import { useLanguage } from '../language.ts'
import { TextField } from './field.tsx'

interface SearchFieldProps {
  label: string
  placeholder: string
  value: string
  onChange: (value: string) => void
  /**
   * Gets each key after the field's own handling. An Escape that cleared the text arrives with its
   * default already prevented.
   */
  onKeyDown?: (event: KeyboardEvent<HTMLInputElement>) => void
  className?: string
}

export function SearchField({ value, onChange, onKeyDown, className, ...field }: SearchFieldProps) {
  const language = useLanguage()
  const box = useRef<HTMLInputElement>(null)

  function clear() {
    onChange('')
    // The button disappears once the value is empty and would take the keyboard's focus with it,
    // so the field gets the focus.
    box.current?.focus()
  }

  return (
    <div className={classes('relative max-w-full', className)}>
      <TextField
        {...field}
        ref={box}
        hideLabel
        {...(value && OWN_ESCAPE)}
        icon={<Search size={14} />}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          // In an empty field, Escape is neither handled nor prevented here, and `OWN_ESCAPE` is
          // not set either, so the key stays free for the caller.
          if (event.key === 'Escape' && value) {
            event.preventDefault()
            // The focus is already in the field here, so `clear` is not needed.
            onChange('')
          }
          onKeyDown?.(event)
        }}
      />
      {value && (
        <IconButton
          label={textIn(language, { en: 'Clear search', zh: '清空搜索' })}
          size="sm"
          icon={<X size={13} />}
          onClick={clear}
          className="absolute top-[3px] right-[3px]"
        />
      )}
    </div>
  )
}
