import { type RefObject, useEffect, useRef } from 'react'

/**
 * For a button whose editor or panel opens in its own place: when a key closes that again, the button has the focus
 * once more. Whoever uses the pointer is left alone, because Space would then press a button far from their eyes.
 */
export function useFocusBack<Opener extends HTMLElement>(isOpen: boolean): RefObject<Opener | null> {
  const opener = useRef<Opener>(null)
  useEffect(() => {
    if (!isOpen) return
    let isKey = false
    const note = ({ type }: Event) => {
      isKey = type === 'keydown'
    }
    window.addEventListener('keydown', note, true)
    window.addEventListener('pointerdown', note, true)
    return () => {
      window.removeEventListener('keydown', note, true)
      window.removeEventListener('pointerdown', note, true)
      // Tab moves the focus on by itself, a moment after the editor lost it.
      if (isKey)
        setTimeout(() => {
          if (document.activeElement === document.body) opener.current?.focus({ preventScroll: true })
        })
    }
  }, [isOpen])
  return opener
}
