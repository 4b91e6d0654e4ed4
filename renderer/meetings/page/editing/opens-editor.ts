import type { KeyboardEvent, MouseEvent } from 'react'
import { rememberClick } from './clicked-place.ts'

/** For a text that turns into its editor when it is pressed. */
export function opensEditor(open: () => void) {
  return {
    tabIndex: 0,
    title: 'Click to edit',
    onClick: ({ target, currentTarget }: MouseEvent) => {
      // A button inside copies a piece of code, or loads an image.
      if (target instanceof Element && target.closest('button')) return
      // Somebody who marks a passage wants to copy it.
      if (getSelection()?.isCollapsed === false) return
      rememberClick(currentTarget)
      open()
    },
    onKeyDown: (event: KeyboardEvent) => {
      // A link inside has keys of its own.
      if (event.target !== event.currentTarget || !['Enter', ' '].includes(event.key)) return
      event.preventDefault()
      open()
    },
  }
}
