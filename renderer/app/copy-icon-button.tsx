import { Check, Copy } from 'lucide-react'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { languageNow } from '../ui/language.ts'
import { showActionToast } from './toast.tsx'
import { COPY_TEXTS, useCopy } from './use-copy.ts'

const COPIED_SHOWN_MS = 1200

interface CopyIconButtonProps {
  getText: () => string
  title: string
  /** Without this, the button shows only while the pointer is over the surrounding element with the class `group`. */
  isAlwaysVisible?: boolean
  className?: string
}

export function CopyIconButton({ getText, title, isAlwaysVisible, className }: CopyIconButtonProps) {
  const [isCopied, copy] = useCopy(getText, {
    shownMs: COPIED_SHOWN_MS,
    onFailure: () => showActionToast(COPY_TEXTS[languageNow()].notCopied, 'error'),
  })
  return (
    <IconButton
      // Screen readers read the new name. The icon alone would tell them nothing.
      label={isCopied ? COPY_TEXTS[languageNow()].copied : title}
      size="sm"
      icon={isCopied ? <Check size={13} /> : <Copy size={13} />}
      onClick={(event) => {
        // A click on the text below the button may open an editor.
        event.stopPropagation()
        copy()
      }}
      className={classes(
        !isCopied && !isAlwaysVisible && 'opacity-0 group-hover:opacity-100 focus-visible:opacity-100',
        className,
      )}
    />
  )
}
