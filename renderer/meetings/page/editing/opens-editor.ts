import type { KeyboardEvent, MouseEvent } from 'react'
import { textIn } from '../../../../src/shared/interface-language.ts'
import { languageNow } from '../../../ui/language.ts'
import { rememberClick } from './clicked-place.ts'

/** Returns the properties of a text that opens its editor when it is clicked, or with Enter or Space. */
export function opensEditor(open: () => void) {
  return {
    // Without a role, screen readers would read the text alone, and not that it can be edited.
    role: 'group',
    tabIndex: 0,
    title: textIn(languageNow(), { en: 'Click to edit', zh: '点一下修改' }),
    onClick: ({ target, currentTarget }: MouseEvent) => {
      // Buttons inside the text have their own purpose, such as copying code or loading an image.
      if (target instanceof Element && target.closest('button')) return
      // The user has selected a passage, probably to copy it.
      if (getSelection()?.isCollapsed === false) return
      rememberClick(currentTarget)
      open()
    },
    onKeyDown: (event: KeyboardEvent) => {
      // A link inside the text has the focus, and handles its own keys.
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return
      event.preventDefault()
      open()
    },
  }
}
