// Shows a picture over the whole window. A screen with pictures that can be enlarged has one `Lightbox` and calls `openLightbox`
// when a picture is clicked.

import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { textIn } from '../../../src/shared/interface-language.ts'
import { useLanguage } from '../language.ts'

const LIGHTBOX_EVENT = 'ombrel:lightbox'

export function openLightbox(url: string) {
  window.dispatchEvent(new CustomEvent(LIGHTBOX_EVENT, { detail: url }))
}

export function Lightbox() {
  const language = useLanguage()
  const [url, setUrl] = useState('')

  useEffect(() => {
    const show = (event: Event) => setUrl((event as CustomEvent<string>).detail)
    window.addEventListener(LIGHTBOX_EVENT, show)
    return () => window.removeEventListener(LIGHTBOX_EVENT, show)
  }, [])

  useEffect(() => {
    if (!url) return
    // This listener comes first and keeps Escape to itself, so that the dialog below the picture doesn't close too.
    const close = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.stopPropagation()
      setUrl('')
    }
    window.addEventListener('keydown', close, true)
    return () => window.removeEventListener('keydown', close, true)
  }, [url])

  if (!url) return null
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape is the key, listened for above.
    <div
      role="dialog"
      aria-modal="true"
      aria-label={textIn(language, { en: 'Image preview', zh: '图片预览' })}
      onClick={() => setUrl('')}
      className="pointer-events-auto fixed inset-0 z-lightbox flex animate-fade cursor-zoom-out items-center justify-center bg-black/80 p-8"
    >
      <img src={url} alt="" className="max-h-full max-w-full rounded-lg object-contain shadow-dialog" />
    </div>,
    document.body,
  )
}
