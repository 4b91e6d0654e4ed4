// Buttons that copy a text to the clipboard, and show for a moment whether that has worked.

import { Check, Copy, X } from 'lucide-react'
import { type ComponentProps, useEffect, useState } from 'react'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { COPY_TEXTS, tryCopy } from './copy-text.ts'

const RESULT_SHOWN_MS = 1600

type CopyButtonProps = Pick<
  ComponentProps<typeof Button>,
  'variant' | 'size' | 'title' | 'aria-describedby'
> & {
  getText: () => string
  /** Says what is copied, if the surroundings don't. */
  label?: string
  /** The language of the surroundings, if it isn't that of the window. */
  lang?: InterfaceLanguage
}

export function CopyButton({ getText, label, lang, ...button }: CopyButtonProps) {
  const own = useLanguage()
  const texts = COPY_TEXTS[lang ?? own]
  const [result, press] = useCopy(getText)
  return (
    <Button
      {...button}
      tone={result === 'notCopied' ? 'danger' : undefined}
      icon={<Sign result={result} />}
      onClick={press}
    >
      {result ? texts[result] : (label ?? texts.copy)}
    </Button>
  )
}

interface CopyIconButtonProps
  extends Pick<ComponentProps<typeof IconButton>, 'size' | 'title' | 'className'> {
  getText: () => string
  /** Says what is copied, if the surroundings don't. */
  label?: string
  /** Without this, the button shows only while the pointer is over the surrounding element with the class `group`. */
  isAlwaysVisible?: boolean
}

export function CopyIconButton({
  getText,
  label,
  title,
  size = 'sm',
  isAlwaysVisible,
  className,
}: CopyIconButtonProps) {
  const texts = COPY_TEXTS[useLanguage()]
  const [result, press] = useCopy(getText)
  // Screen readers read the new name. The icon alone would tell them nothing.
  const said = result && texts[result]
  const name = said ?? label ?? texts.copy
  return (
    <IconButton
      label={name}
      title={said ?? title ?? name}
      size={size}
      icon={<Sign result={result} size={size === 'sm' ? 13 : 15} />}
      onClick={(event) => {
        // A click on the text below the button may open an editor.
        event.stopPropagation()
        press()
      }}
      className={classes(
        !result && !isAlwaysVisible && 'opacity-0 group-hover:opacity-100 focus-visible:opacity-100',
        className,
      )}
    />
  )
}

type Result = 'copied' | 'notCopied'

const SIGNS = { copied: Check, notCopied: X }

function Sign({ result, size = 13 }: { result: Result | null; size?: number }) {
  const Icon = result ? SIGNS[result] : Copy
  return <Icon size={size} aria-hidden className={result === 'notCopied' ? 'text-danger' : undefined} />
}

function useCopy(getText: () => string): [result: Result | null, copy: () => void] {
  // Each copy sets a new object, so that the time starts again.
  const [last, setLast] = useState<{ result: Result } | null>(null)
  useEffect(() => {
    if (!last) return
    const timer = setTimeout(() => setLast(null), RESULT_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [last])
  const copy = async () => setLast({ result: (await tryCopy(getText())) ? 'copied' : 'notCopied' })
  return [last?.result ?? null, () => void copy()]
}
