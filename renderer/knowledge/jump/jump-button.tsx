/*
 * Keeps the quick switcher closed or open, and passes the picked page on to the shared Knowledge
 * state. The button only opens it, while the shortcut also closes it again.
 */
import { useEffect, useState } from 'react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { shortcutHint } from '../../ui/shortcut.ts'
import { revealPage } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { QuickSwitcher } from './quick-switcher.tsx'

const KEYS = 'CommandOrControl+O'

/** Opens the quick switcher, and so does its keyboard shortcut anywhere on the Knowledge screen. */
export function JumpButton() {
  const pages = useKnowledge((state) => state.pages)
  const recents = useKnowledge((state) => state.recents)
  // Can be true before the pages are read; the switcher then appears as soon as they are there.
  const [isOpen, setOpen] = useState(false)
  const label = textIn(useLanguage(), { en: 'Jump to a page by title', zh: '按标题跳到页面' })

  useEffect(() => {
    // Works out the new value from the previous one, so a single listener lasts as long as the
    // button is mounted.
    const toggle = (event: KeyboardEvent) => {
      const { key, metaKey, ctrlKey, shiftKey, altKey } = event
      // With Caps Lock on, the key arrives as "O". Combinations with Shift or Alt are left to
      // others.
      if (key.toLowerCase() !== 'o' || !(metaKey || ctrlKey) || shiftKey || altKey) return
      event.preventDefault()
      setOpen((wasOpen) => !wasOpen)
    }
    window.addEventListener('keydown', toggle)
    return () => window.removeEventListener('keydown', toggle)
  }, [])

  return (
    <>
      <Button
        variant="quiet"
        size="sm"
        title={label}
        aria-label={`${label}, ${shortcutHint(KEYS)}`}
        onClick={() => setOpen(true)}
      >
        {shortcutHint(KEYS)}
      </Button>
      {isOpen && pages && (
        <QuickSwitcher
          pages={pages}
          recents={recents}
          onPick={(page) => {
            setOpen(false)
            // Works on the state at the time of the pick, and so changes segment, space and query
            // together with the page.
            useKnowledge.setState((state) => revealPage(state, page))
          }}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
