/*
 * Renders the known memories as sections, one for each group that has any, with a row for each
 * memory. The items and the test for people's names come from the stores of known memories;
 * `groupOf` turns both into a map, and `GROUPS` decides the order of the sections. A click on a
 * row hands the memory's name to `openMemory`, which fills the store that the drawer watches,
 * while the delete button hands the whole memory to `forgetMemory`.
 */
import { Lock, Trash2 } from 'lucide-react'
import { memo, useId, useMemo } from 'react'
import type { MemoryMeta } from '../../../src/shared/contract/bot-memory.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { aboutFromSource } from '../../../src/shared/memory-source.ts'
import { shownMemory } from '../../../src/shared/shown-memory.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { ListPlaceholder } from '../../ui/list-placeholder.tsx'
import { ListRow } from '../../ui/list-row.tsx'
import { forgetMemory, loadMemories, useMemories, usePeople } from './known-memories.ts'
import { GROUPS, groupOf } from './memory-groups.ts'
import { openMemory } from './open-memory.ts'

const TEXTS = {
  en: {
    failed: "Couldn't load memories.",
    delete: 'Delete',
    private: 'Private: kept off the "what Ombrel knows" page',
    unconfirmed: 'unconfirmed',
    confirmed: (times: number) => `confirmed ${times}×`,
  },
  zh: {
    failed: '记忆加载失败。',
    delete: '删除',
    private: '私密：不会出现在「Ombrel 眼里的你」里',
    unconfirmed: '待确认',
    confirmed: (times: number) => `确认 ${times} 次`,
  },
}

export function MemoryList() {
  const { items, hasFailed } = useMemories()
  // This function is an input of the grouping, so the memories are sorted anew when the known
  // people change.
  const areNamedIn = usePeople((people) => people.areNamedIn)
  const language = useLanguage()
  // Within a group, `Map.groupBy` keeps the order of `items`. The result is falsy until both
  // inputs are there.
  const groups = useMemo(
    () => items && areNamedIn && Map.groupBy(items, (memory) => groupOf(memory, areNamedIn)),
    [items, areNamedIn],
  )
  // An empty list of memories still gives a map, which is truthy, so the placeholder stands for
  // loading or failure and not for "no memories".
  if (!groups) return <ListPlaceholder {...TEXTS[language]} hasFailed={hasFailed} onRetry={loadMemories} />

  // Goes by the keys of `GROUPS`, because the map has its keys in the order in which the memories
  // happened to come.
  const keys = Object.keys(GROUPS) as (keyof typeof GROUPS)[]
  return keys.map((key) => {
    // Undefined for a group without memories, which then shows no heading either.
    const memories = groups.get(key)
    return (
      memories && (
        <section key={key} aria-label={GROUPS[key][language]} className="mt-5 first:mt-0">
          <h3 className="mb-0.5 flex items-baseline gap-2 font-semibold text-ink">
            {GROUPS[key][language]}
            <span className="text-sm font-normal text-faint tabular-nums">{memories.length}</span>
          </h3>
          <ul>
            {memories.map((memory) => (
              <MemoryRow key={memory.id} memory={memory} language={language} />
            ))}
          </ul>
        </section>
      )
    )
  })
}

/**
 * With `memo`, a row renders again only if its memory object or the language changes, not whenever
 * the list does.
 */
const MemoryRow = memo(function MemoryRow({
  memory,
  language,
}: {
  memory: MemoryMeta
  language: InterfaceLanguage
}) {
  const { name, description, sensitive } = memory
  const texts = TEXTS[language]
  // Links the delete button to the text, since its label "Delete" is the same in each row.
  const textId = useId()
  // Rows outside the view skip layout and painting; 54px stands in for their height until the
  // browser has measured it.
  return (
    <ListRow
      onClick={() => void openMemory(name)}
      actions={
        <IconButton
          label={texts.delete}
          aria-describedby={textId}
          icon={<Trash2 size={15} />}
          onClick={() => forgetMemory(memory)}
        />
      }
      className="[contain-intrinsic-size:auto_54px] [content-visibility:auto]"
    >
      <span id={textId} className="line-clamp-2 wrap-anywhere text-ink">
        {sensitive && (
          <Lock size={12} role="img" className="mr-1 inline align-[-1px] text-muted">
            <title>{texts.private}</title>
          </Lock>
        )}
        {shownMemory(description, language) || name}
      </span>
      <span className="block truncate text-sm text-faint">{originOf(memory, language)}</span>
    </ListRow>
  )
})

/**
 * Builds the faint line below the text. A memory with a status and an evidence of 3 ends in
 * "unconfirmed · confirmed 3×"; a missing evidence counts as 1 and adds nothing. Empty parts are
 * filtered out before joining, so no stray dots remain.
 */
function originOf(memory: MemoryMeta, language: InterfaceLanguage): string {
  const { source = '', updatedAt, status, evidence = 1 } = memory
  const { unconfirmed, confirmed } = TEXTS[language]
  return [
    aboutFromSource(source, language),
    shortDateIn(language, updatedAt),
    status && unconfirmed,
    evidence > 1 && confirmed(evidence),
  ]
    .filter(Boolean)
    .join(' · ')
}
