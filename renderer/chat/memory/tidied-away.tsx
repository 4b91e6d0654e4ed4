// The end of the list of memories: what Ombrel has joined with other memories at night, or taken for trifles. The user can bring it
// back.

import { Undo2 } from 'lucide-react'
import { useEffect, useId, useState } from 'react'
import type { TidiedMemory } from '../../../src/shared/contract/bot-memory.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { shownMemory } from '../../../src/shared/shown-memory.ts'
import { createKnownList } from '../../app/known-list.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'

const TEXTS = {
  en: {
    title: (count: number) => `Tidied up at night (${count})`,
    why: 'Ombrel joined these with other memories, or took them for trifles.',
    bringBack: 'Bring back',
    failed: "Couldn't bring the memory back — try again.",
  },
  zh: {
    title: (count: number) => `夜间整理掉的（${count}）`,
    why: '这些已并入其他记忆，或被当成了琐事。',
    bringBack: '恢复',
    failed: '没能恢复，再试一次',
  },
}

/**
 * Tidied memories get their name as `id`, which also serves as the key of their row.
 */
const withId = (memory: TidiedMemory) => ({ ...memory, id: memory.name })

/**
 * Made once for the module and not on each mount. It reads the list through `memoriesTidied` and
 * is given the same change event that makes the drawer reread the open memory.
 */
const tidied = createKnownList({
  list: async () => (await ombrel.bot.memoriesTidied()).map(withId),
  onChanged: ombrel.bot.onMemoriesChanged,
})

export function TidiedAway() {
  // Until the list has loaded, it counts as empty and the section stays hidden.
  const items = tidied.use((known) => known.items) ?? []
  // Closed at first, and closed again whenever the drawer is reopened, as the state belongs to the
  // component.
  const [isOpen, setOpen] = useState(false)
  const language = useLanguage()
  const { title, why } = TEXTS[language]
  // Has to stand before the early return: the section would otherwise never begin to follow the
  // list while it is empty.
  useEffect(tidied.follow, [])
  if (items.length === 0) return null
  // The count is part of the title, so it shows even while the section is closed.
  return (
    <section aria-label={title(items.length)} className="mt-5">
      <Button
        size="sm"
        variant="quiet"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="-ml-2"
      >
        {title(items.length)}
      </Button>
      {isOpen && (
        <>
          <p className="mt-1 text-sm text-muted">{why}</p>
          <ul className="mt-1">
            {items.map((memory) => (
              <TidiedRow key={memory.id} memory={memory} />
            ))}
          </ul>
        </>
      )}
    </section>
  )
}

/**
 * Bringing back calls `memoryRestore`, which also undoes a stored correction. The request starts
 * at the click, and `change` receives it with null in place of the memory and the text for a
 * failure.
 */
function TidiedRow({ memory }: { memory: ReturnType<typeof withId> }) {
  const language = useLanguage()
  const { bringBack, failed } = TEXTS[language]
  // Tells apart the "Bring back" buttons, which all have the same label.
  const textId = useId()
  // The tab index of -1 lets code move the focus to the row without making it a stop for the Tab
  // key.
  return (
    <li tabIndex={-1} className="flex items-start gap-3 py-1.5">
      <div className="min-w-0 flex-1">
        <span id={textId} className="line-clamp-2 wrap-anywhere text-ink">
          {shownMemory(memory.description, language)}
        </span>
        <span className="block text-sm text-faint">{shortDateIn(language, memory.updatedAt)}</span>
      </div>
      <Button
        size="sm"
        aria-describedby={textId}
        icon={<Undo2 size={12} aria-hidden />}
        onClick={() => void tidied.change(memory, null, ombrel.bot.memoryRestore(memory), failed)}
      >
        {bringBack}
      </Button>
    </li>
  )
}
