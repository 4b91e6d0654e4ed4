import { Check, Copy } from 'lucide-react'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { showActionToast } from './toast.tsx'
import { useCopy } from './use-copy.ts'

const COPIED_SHOWN_MS = 1200

interface CopyIconButtonProps {
  getText: () => string
  title: string
  /** Else it shows while the pointer is over the element with the class `group` around it. */
  isSteady?: boolean
  className?: string
}

export function CopyIconButton({ getText, title, isSteady, className }: CopyIconButtonProps) {
  const [isCopied, copy] = useCopy(getText, {
    shownMs: COPIED_SHOWN_MS,
    onFailure: () => showActionToast("Couldn't copy", 'error'),
  })
  return (
    <IconButton
      label={title}
      size="sm"
      icon={isCopied ? <Check size={13} /> : <Copy size={13} />}
      onClick={(event) => {
        // What it lies on may open an editor.
        event.stopPropagation()
        copy()
      }}
      className={classes(
        !isCopied && !isSteady && 'opacity-0 group-hover:opacity-100 focus-visible:opacity-100',
        className,
      )}
    />
  )
}
