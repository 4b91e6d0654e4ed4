import { useCopy } from '../app/use-copy.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'

const TEXTS = {
  en: { copy: 'Copy', copied: 'Copied ✓', notCopied: "Couldn't copy" },
  zh: { copy: '复制', copied: '已复制 ✓', notCopied: '没复制上' },
}

export function CopyButton({ getText }: { getText: () => string }) {
  const texts = TEXTS[useLanguage()]
  const [isCopied, copy, hasFailed] = useCopy(getText)
  let label = texts.copy
  if (isCopied) label = texts.copied
  if (hasFailed) label = texts.notCopied
  return (
    <Button size="sm" variant="quiet" onClick={copy}>
      {label}
    </Button>
  )
}
