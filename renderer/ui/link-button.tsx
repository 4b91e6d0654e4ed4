// A button inside a sentence that looks like a link.

import type { ComponentProps } from 'react'
import { PlainButton } from './plain-button.tsx'

export function LinkButton(props: Omit<ComponentProps<'button'>, 'className'>) {
  return (
    <PlainButton
      {...props}
      className="underline decoration-ink/25 underline-offset-2 enabled:hover:text-ink enabled:hover:decoration-ink/60 disabled:opacity-45"
    />
  )
}
