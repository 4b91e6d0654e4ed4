import { useEffect, useState } from 'react'
import { Button } from '../../ui/button.tsx'
import { shortcutHint } from '../../ui/shortcut.ts'
import { revealPage } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { QuickSwitcher } from './quick-switcher.tsx'

const KEYS = 'CommandOrControl+O'

/** Opens the quick switcher, and so does its keyboard shortcut anywhere on the Knowledge screen. */
export function JumpButton() {
  const pages = useKnowledge((state) => state.pages)
  const recents = useKnowledge((state) => state.recents)
  const [isOpen, setOpen] = useState(false)

  useEffect(() => {
    const toggle = (event: KeyboardEvent) => {
      const { key, metaKey, ctrlKey, shiftKey, altKey } = event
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
        title="Jump to a page by title"
        aria-label={`Jump to a page by title, ${shortcutHint(KEYS)}`}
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
            useKnowledge.setState((state) => revealPage(state, page))
          }}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}
