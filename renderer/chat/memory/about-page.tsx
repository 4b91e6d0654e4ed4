// The card at the top of the memories that sums up in short lines what Ombrel knows about the user. A click on a line opens the
// memory that it comes from.

import { RotateCw } from 'lucide-react'
import { useState } from 'react'
import type { AboutItem, AboutPage as Page } from '../../../src/shared/contract/bot-memory.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { atLocal } from '../../../src/shared/dates/days.ts'
import { Markdown } from '../../markdown/markdown.tsx'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { ListRow } from '../../ui/list-row.tsx'
import { refreshAbout, useAbout } from './known-about.ts'
import { useMemories } from './known-memories.ts'
import { openMemory } from './open-memory.ts'
import { STARTER_UNDER } from './starters.tsx'

/**
 * How many lines of the first section show before the user opens the rest.
 */
const ABOUT_PREVIEW = 4

/**
 * Texts in the language of the interface. Those that belong to the summary itself are in
 * `PAGE_TEXTS`.
 */
const TEXTS = {
  en: {
    title: 'What Ombrel knows about you',
    refresh: 'Refresh',
    refreshing: 'Updating…',
    why: 'Rewrite this page from your memories now',
    toCome: 'Ombrel can sum up here what your memories say about you.',
    open: 'Open the memory behind this',
    // Takes the total, not the number of hidden lines: with 4 of 11 lines showing, the button says
    // "Show all 11".
    showAll: (count: number) => `Show all ${count}`,
    showLess: 'Show less',
    rebuilt: 'Rebuilt nightly',
    check: 'tap a line to check it',
  },
  zh: {
    title: 'Ombrel 眼里的你',
    refresh: '更新',
    refreshing: '整理中…',
    why: '根据现在的记忆重写这一页',
    toCome: 'Ombrel 可以在这里总结它记得的关于你的事。',
    open: '查看这条记忆',
    showAll: (count: number) => `展开全部 ${count} 条`,
    showLess: '收起',
    rebuilt: '每晚整理',
    check: '点一条可核对',
  },
}

/**
 * Shows the first that exists of three things: the lines of the summary, the profile text, or a
 * sentence about what will appear here.
 */
export function AboutPage() {
  const { about, profile } = useAbout()
  // Zero also while the list hasn't loaded. Selecting the number rather than the list means that a
  // change which keeps the count doesn't render the card again.
  const count = useMemories(({ items }) => items?.length ?? 0)
  const language = useLanguage()
  const texts = TEXTS[language]
  // A summary without sections counts as none, so the profile can take its place. The null check
  // also lets TypeScript accept `about` for `Lines` further down.
  const hasLines = about !== null && about.sections.length > 0
  // With neither summary nor profile, the card appears only once there are at least
  // `STARTER_UNDER` memories.
  if (!hasLines && !profile && count < STARTER_UNDER) return null
  return (
    <section
      aria-label={texts.title}
      className="mb-6 rounded-lg border border-line bg-card px-4 py-3.5 shadow-card"
    >
      <header className="flex items-center justify-between gap-3">
        <h3 className="font-semibold text-ink">{texts.title}</h3>
        {count > 0 && <RefreshButton />}
      </header>
      {hasLines ? (
        <Lines page={about} />
      ) : profile ? (
        <>
          <Markdown content={profile.text} className="mt-2" />
          <p className="mt-3 text-sm text-faint">
            {texts.rebuilt} · {shortDateIn(language, profile.updatedAt)}
          </p>
        </>
      ) : (
        <p className="mt-1 text-muted">{texts.toCome}</p>
      )}
    </section>
  )
}

function RefreshButton() {
  // The state comes from the shared store, not from this button, so it stays right when the button
  // is unmounted and shown again during a refresh. `refreshAbout` ignores a call while one is
  // running and reports its own failures, so its promise needn't be awaited.
  const isRefreshing = useAbout((known) => known.isRefreshing)
  const { refresh, refreshing, why } = TEXTS[useLanguage()]
  return (
    <Button
      size="sm"
      variant="quiet"
      title={why}
      icon={<RotateCw size={12} aria-hidden />}
      busy={isRefreshing}
      onClick={() => void refreshAbout()}
      className="-mr-2"
    >
      {isRefreshing ? refreshing : refresh}
    </Button>
  )
}

/**
 * The lines are in the language of most memories, which may differ from that of the interface. These texts belong to the lines.
 */
const PAGE_TEXTS = {
  en: {
    basics: 'Basics',
    work: 'Work',
    people: 'People',
    life: 'Life',
    style: 'How you like things done',
    ombrel: 'How you use Ombrel',
    comma: ' · ',
    confirmed: (times: number) => `confirmed ${times}×`,
  },
  zh: {
    basics: '基本信息',
    work: '工作',
    people: '人',
    life: '生活',
    style: '你喜欢的方式',
    ombrel: '你怎么用 Ombrel',
    comma: '、',
    confirmed: (times: number) => `已印证 ${times} 次`,
  },
}

/**
 * Two languages meet here. Headings and lines use that of the page, and `lang` tells the browser
 * so, while the button and the footer use that of the interface. A Chinese summary in an English
 * interface has Chinese headings above an English "Show less".
 */
function Lines({ page }: { page: Page }) {
  const { intro, sections, language, updatedAt } = page
  const [isWhole, setWhole] = useState(false)
  const spoken = useLanguage()
  const texts = TEXTS[spoken]
  const count = sections.flatMap(({ items }) => items).length
  // A list of at most one section, cut to the preview, so that it renders through the same code as
  // the full list. With sections of 6, 3 and 2 lines, `count` is 11, 4 lines show and `hidden` is
  // 7. A single section of 3 lines gives 0, and no button appears.
  const first = sections
    .slice(0, 1)
    .map((section) => ({ ...section, items: section.items.slice(0, ABOUT_PREVIEW) }))
  // Measured against the preview, whatever `isWhole` says. Otherwise the button would vanish once
  // everything is open, and the user couldn't go back.
  const hidden = count - first.flatMap(({ items }) => items).length
  return (
    <>
      <div lang={language}>
        {intro && <p className="mt-1.5 text-read text-pretty text-ink select-text">{intro}</p>}
        {(isWhole ? sections : first).map(({ key, items }) => (
          <section key={key} aria-label={PAGE_TEXTS[language][key]}>
            <h4 className="mt-3 mb-0.5 text-sm font-medium text-muted">{PAGE_TEXTS[language][key]}</h4>
            <ul>
              {items.map((item) => (
                <Line key={item.text} item={item} language={language} />
              ))}
            </ul>
          </section>
        ))}
      </div>
      {hidden > 0 && (
        <Button
          size="sm"
          variant="quiet"
          aria-expanded={isWhole}
          onClick={() => setWhole(!isWhole)}
          className="mt-1.5 -ml-2"
        >
          {isWhole ? texts.showLess : texts.showAll(count)}
        </Button>
      )}
      <p className="mt-2 text-sm text-faint">
        {texts.rebuilt} · {texts.check} · {shortDateIn(spoken, updatedAt)}
      </p>
    </>
  )
}

function Line({ item, language }: { item: AboutItem; language: Page['language'] }) {
  const { text, names, from, confirmed, date } = item
  const { comma, confirmed: confirmedText } = PAGE_TEXTS[language]
  const { open } = TEXTS[useLanguage()]
  // Parts that are missing, empty or zero are filtered out before joining, so no stray separator
  // is left. Two sources confirmed 3 times without a date give "a · b · confirmed 3×" on an
  // English page.
  const origin = [
    from.join(comma),
    confirmed && confirmedText(confirmed),
    date && shortDateIn(language, atLocal(date)),
  ]
  // Only the first memory opens, even if the line rests on several. The `!` isn't checked at run
  // time: `names` must hold at least one name.
  return (
    <ListRow title={open} onClick={() => void openMemory(names[0]!)}>
      <span className="block text-pretty wrap-anywhere text-ink">{text}</span>
      <span className="block text-sm text-faint">{origin.filter(Boolean).join(' · ')}</span>
    </ListRow>
  )
}
