/*
 * Copies what getText gives and reports the outcome in the button's own label, in the language of
 * the interface.
 */
import { COPY_TEXTS, useCopy } from '../app/use-copy.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'

export function CopyButton({ getText }: { getText: () => string }) {
  const texts = COPY_TEXTS[useLanguage()]
  const [isCopied, copy, hasFailed] = useCopy(getText)
  let label = texts.copy
  if (isCopied) label = `${texts.copied} ✓`
  // Comes last so that a failure wins over "copied".
  if (hasFailed) label = texts.notCopied
  return (
    <Button size="sm" variant="quiet" onClick={copy}>
      {label}
    </Button>
  )
}
