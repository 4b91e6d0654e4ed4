/*
 * Shows a dialog with one text field and a list under it. What is typed decides the source of the
 * list: the recent pages while the field is blank, and a search by title after that. The list and
 * the note above it both follow from the trimmed text, so they can't disagree.
 */
import { Search } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { pageKey, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { SuggestPanel } from '../../ui/fields/suggest-panel.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { KindChip } from '../kind-chip.tsx'
import { displayTitle } from '../page-kinds.ts'
import { findByTitle, recentPages } from './jump-targets.ts'

const TEXTS = {
  en: {
    title: 'Jump to a page',
    hint: 'Jump to a page…',
    nothing: 'No page with that title.',
    recent: 'Recent',
    noRecent: 'Pages you open show up here.',
  },
  zh: {
    title: '跳到页面',
    hint: '跳到页面…',
    nothing: '没有这个标题的页面。',
    recent: '最近打开',
    noRecent: '你打开过的页面会出现在这里。',
  },
}

interface QuickSwitcherProps {
  pages: WikiPageMeta[]
  /** The keys of the pages opened last, the latest first. */
  recents: string[]
  /**
   * Picking doesn't call `onClose`, so the parent has to close the dialog here as well.
   */
  onPick: (page: WikiPageMeta) => void
  onClose: () => void
}

/** Jumps to a page by its title. */
export function QuickSwitcher({ pages, recents, onPick, onClose }: QuickSwitcherProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // The dialog is open for as long as this component is mounted, so a parent that unmounts it on
  // closing gets an empty field the next time.
  const [typed, setTyped] = useState('')
  // Typing only spaces still shows the recent pages.
  const sought = typed.trim()
  // Scoring goes through all pages, so it is repeated only when its input changes. A space added
  // at the end leaves `sought` the same and starts no new search.
  const found = useMemo(
    () => (sought ? findByTitle(pages, sought) : recentPages(pages, recents)),
    [pages, recents, sought],
  )
  return (
    <Dialog open onClose={onClose} title={texts.title} width="md" isBare className="mt-[8vh] self-start">
      <SuggestPanel
        label={texts.title}
        placeholder={texts.hint}
        icon={<Search size={16} aria-hidden />}
        text={typed}
        onType={setTyped}
        items={found}
        keyOf={pageKey}
        onPick={onPick}
        onEscape={onClose}
        note={noteAbove(texts, sought, found.length)}
      >
        {(page) => (
          <span className="flex items-center gap-2.5">
            <KindChip page={page} />
            <span className="min-w-0 flex-1 truncate">{displayTitle(page)}</span>
            <span className="max-w-1/4 shrink-0 truncate text-sm text-faint">
              {spaceName(page.wiki, language)}
            </span>
          </span>
        )}
      </SuggestPanel>
    </Dialog>
  )
}

/**
 * Found pages need no note after a search, but recent ones get a heading, as the user didn't ask
 * for them. An empty list has a text in both cases.
 */
function noteAbove(texts: (typeof TEXTS)['en'], sought: string, found: number): string | undefined {
  if (sought) return found ? undefined : texts.nothing
  return found ? texts.recent : texts.noRecent
}
