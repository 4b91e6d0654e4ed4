import type { ComponentProps, SyntheticEvent } from 'react'

/**
 * The `<button>` in all others, without a look of its own. While it is disabled, it does nothing and Tab skips it, but it keeps the
 * keyboard's focus, which the browser would take away: whoever has pressed it goes on from there.
 */
export function PlainButton({ disabled, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} {...(disabled && DISABLED)} />
}

const DISABLED = {
  'aria-disabled': true,
  tabIndex: -1,
  // Enter, Space and a form that is sent with Enter click the button, too.
  onClick: ignore,
  // These open menus.
  onPointerDown: undefined,
  onKeyDown: undefined,
} satisfies ComponentProps<'button'>

function ignore(event: SyntheticEvent) {
  event.preventDefault()
  event.stopPropagation()
}
