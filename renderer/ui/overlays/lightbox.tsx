// Shows a picture over the whole window. A screen with pictures that can be enlarged has one `Lightbox` and calls `openLightbox`
// when a picture is clicked.

import * as Parts from 'radix-ui/dialog'
import { useCallback, useEffect, useState } from 'react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { useClosing } from '../behaviour/close-dialogs.ts'
import { SilentBackground } from '../behaviour/inert-background.ts'
import { useLanguage } from '../language.ts'
import { useDialogBehaviour } from './dialog.tsx'

/**
 * The only link between `openLightbox` and `Lightbox`: the picture's address travels as the
 * `detail` of a window event, so the caller needs no props or context.
 */
const LIGHTBOX_EVENT = 'ombrel:lightbox'

/**
 * The event is not stored. If no `Lightbox` is mounted at that moment, the call shows nothing,
 * even if one mounts later.
 */
export function openLightbox(url: string) {
  window.dispatchEvent(new CustomEvent(LIGHTBOX_EVENT, { detail: url }))
}

export function Lightbox() {
  const language = useLanguage()
  const behaviour = useDialogBehaviour()
  // The address is also the open state: an empty string means closed, and the next event replaces
  // the picture.
  const [url, setUrl] = useState('')
  const close = useCallback(() => setUrl(''), [])
  useClosing(url !== '', close)

  useEffect(() => {
    const show = (event: Event) => setUrl((event as CustomEvent<string>).detail)
    window.addEventListener(LIGHTBOX_EVENT, show)
    return () => window.removeEventListener(LIGHTBOX_EVENT, show)
  }, [])

  // `close` ignores the value that `onOpenChange` passes. That works because there is no trigger
  // here, so the library only ever asks to close. The close button fills the whole window and
  // holds the picture, so a click on either closes it.
  return (
    <Parts.Root open={url !== ''} onOpenChange={close}>
      <Parts.Portal>
        <Parts.Content
          aria-describedby={undefined}
          {...behaviour}
          className="fixed inset-0 z-lightbox animate-fade bg-black/80 outline-none"
        >
          <SilentBackground />
          <Parts.Title className="sr-only">
            {textIn(language, { en: 'Image preview', zh: '图片预览' })}
          </Parts.Title>
          <Parts.Close
            aria-label={textIn(language, { en: 'Close', zh: '关闭' })}
            className="flex size-full cursor-zoom-out items-center justify-center p-8"
          >
            <img src={url} alt="" className="max-h-full max-w-full rounded-lg object-contain shadow-dialog" />
          </Parts.Close>
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  )
}
