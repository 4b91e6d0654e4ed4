// The drawer in which the user reads, corrects and deletes what Ombrel remembers about them.

import { FilePlus } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { ombrel } from '../../ombrel.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Drawer } from '../../ui/overlays/drawer.tsx'
import { AboutPage } from './about-page.tsx'
import { IMPORT, importFiles } from './import-files.ts'
import { followAbout } from './known-about.ts'
import { followMemories } from './known-memories.ts'
import { MemoryDetail } from './memory-detail.tsx'
import { MemoryList } from './memory-list.tsx'
import { leaveMemory, openUnsaved, rereadMemory, useOpenMemory } from './open-memory.ts'
import { RememberField } from './remember-field.tsx'
import { Starters } from './starters.tsx'
import { TidiedAway } from './tidied-away.tsx'

/**
 * Only the title and the back label are chosen here; the import label comes from `IMPORT`, which
 * the starters use as well.
 */
const TEXTS = {
  en: { title: 'Memory', back: 'Back' },
  zh: { title: '记忆', back: '返回' },
}

export function MemoryDrawer({ onClose }: { onClose: () => void }) {
  const language = useLanguage()
  const { title, back } = TEXTS[language]
  // Selects just the memory, so typing a correction, which changes only `edit`, doesn't render the
  // whole drawer again.
  const memory = useOpenMemory((open) => open.memory)
  // Ties two siblings together: the field in the foot fills the ref, and the starters' `onTell`
  // focuses it.
  const sentence = useRef<HTMLInputElement>(null)

  // The follow functions are handed over as the effects themselves, so whatever they return serves
  // as the cleanup on closing.
  useEffect(followMemories, [])
  useEffect(followAbout, [])
  useEffect(() => ombrel.bot.onMemoriesChanged(rereadMemory), [])
  // Returning `leaveMemory` as the cleanup means that a correction is also stored when the drawer
  // closes with the editor still open.
  useEffect(() => {
    void openUnsaved()
    return leaveMemory
  }, [])

  // While no memory is open, `inner` is null and only the list shows.
  return (
    <Drawer
      onClose={onClose}
      title={title}
      actions={
        <IconButton
          label={IMPORT[language]}
          icon={<FilePlus size={16} />}
          onClick={() => void importFiles()}
        />
      }
      inner={memory && { title, back, onBack: leaveMemory, content: <MemoryDetail memory={memory} /> }}
      foot={<RememberField ref={sentence} />}
    >
      <AboutPage />
      <Starters onTell={() => sentence.current!.focus()} onLeave={onClose} />
      <MemoryList />
      <TidiedAway />
    </Drawer>
  )
}
