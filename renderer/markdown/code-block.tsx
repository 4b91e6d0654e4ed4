// Shows code, and values that the user copies into another program.

import { useId } from 'react'
import type { InterfaceLanguage, Texts } from '../../src/shared/interface-language.ts'
import { CopyButton, CopyIconButton } from '../app/copy-button.tsx'

/** Code without a copy button. */
export function PlainCode({ text }: { text: string }) {
  return (
    <pre className="my-3 overflow-x-auto rounded-lg bg-ink/5 px-3.5 py-3 font-mono text-sm text-ink">
      <code>{text}</code>
    </pre>
  )
}

/**
 * Shows the text as it is but copies it trimmed, so a blank line at either end doesn't reach the
 * other program. The button has no opacity until the pointer is over the block or the keyboard
 * focuses it.
 */
export function CopyablePre({ text }: { text: string }) {
  return (
    <div className="group/code relative">
      <PlainCode text={text} />
      <CopyIconButton
        getText={() => text.trim()}
        isAlwaysVisible
        className="absolute top-1.5 right-1.5 bg-surface opacity-0 group-hover/code:opacity-100 focus-visible:opacity-100"
      />
    </div>
  )
}

/**
 * Stands before the name of the field, so a field "Token" is shown as "→ Token" in English.
 */
const INTO: Texts = { en: '→', zh: '填到' }

interface CopyValueProps {
  value: string
  lang: InterfaceLanguage
  /** The field of the other program that gets the value. */
  field?: string
}

/**
 * The value may be cut to one line on the screen, but the tooltip and the copy have all of it.
 * Unlike in CopyablePre, nothing is trimmed.
 */
export function CopyValue({ value, lang, field }: CopyValueProps) {
  // Ties the button to the box with the field and the value, so a screen reader can say what gets
  // copied. Each CopyValue on a page needs its own id.
  const valueId = useId()
  return (
    <div className="my-3 flex items-center gap-3 rounded-lg border border-line bg-card py-2 pr-2 pl-3">
      <div id={valueId} className="min-w-0 flex-1">
        {field && (
          <p className="text-sm text-muted">
            {INTO[lang]} {field}
          </p>
        )}
        <p title={value} className="truncate font-mono text-sm text-ink">
          {value}
        </p>
      </div>
      <CopyButton size="sm" lang={lang} getText={() => value} aria-describedby={valueId} />
    </div>
  )
}
