// A button inside a sentence that looks like a link.

import type { ComponentProps } from 'react'

export function LinkButton(props: Omit<ComponentProps<'button'>, 'className'>) {
  return (
    <button
      type="button"
      {...props}
      className="underline decoration-ink/25 underline-offset-2 enabled:hover:text-ink enabled:hover:decoration-ink/60 disabled:opacity-45"
    />
  )
}
