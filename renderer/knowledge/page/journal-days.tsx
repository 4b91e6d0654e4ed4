/*
 * Draws the row of buttons with which the user steps through the journal. The day comes from the
 * path of the open page and is looked up among the known days, which gives the targets of the two
 * outer buttons. These build the path of the target themselves, while the middle button asks the
 * core for it. All three end in `openWikiPage`, so this component keeps no state of its own.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { PagePlace } from '../../../src/shared/contract/wiki.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { languageNow, useLanguage } from '../../ui/language.ts'
import { dayOfJournal, type JournalDay, neighbours } from './journal-rules.ts'

const TEXTS = {
  en: {
    days: 'Days',
    earlier: 'Earlier',
    today: 'Today',
    later: 'Later',
    before: (day: string) => `Previous day page (${day})`,
    noneBefore: 'No earlier day page',
    after: (day: string) => `Next day page (${day})`,
    noneAfter: 'No later day page',
    notOpened: "Couldn't open today's page",
  },
  zh: {
    days: '日期',
    earlier: '更早',
    today: '今天',
    later: '更晚',
    before: (day: string) => `前一天的页面（${day}）`,
    noneBefore: '没有更早的日志',
    after: (day: string) => `后一天的页面（${day}）`,
    noneAfter: '没有更晚的日志',
    notOpened: '没能打开今天的页面',
  },
}

/** Buttons that lead from the page of one day in the journal to others. */
export function JournalDays({ page, days }: { page: PagePlace; days: JournalDay[] }) {
  const texts = TEXTS[useLanguage()]
  // Only paths such as "raw/journal/2026-09-29.md" give a day. On other pages nothing is drawn.
  const day = dayOfJournal(page.relPath)
  if (!day) return null
  // `days` must be sorted with the earliest first, as `journalDaysIn` returns them. Days without a
  // page are skipped: with pages for 09-25, 09-29 and 10-02, the neighbours of 09-29 are 09-25 and
  // 10-02.
  const { before, after } = neighbours(days, { wiki: page.wiki, day })
  // Makes a click handler for a day. `other` is missing only when the button is disabled, so no
  // path is opened without a day.
  const open = (other?: string) => () => useApp.getState().openWikiPage(page.wiki, `raw/journal/${other}.md`)
  return (
    <nav aria-label={texts.days} className="-ml-2 flex items-center gap-1">
      <Button
        variant="quiet"
        size="sm"
        icon={<ChevronLeft size={13} />}
        disabled={!before}
        title={before ? texts.before(before) : texts.noneBefore}
        onClick={open(before)}
      >
        {before ?? texts.earlier}
      </Button>
      <Button variant="quiet" size="sm" onClick={() => void openToday()}>
        {texts.today}
      </Button>
      <Button
        variant="quiet"
        size="sm"
        disabled={!after}
        title={after ? texts.after(after) : texts.noneAfter}
        onClick={open(after)}
      >
        {after ?? texts.later}
        <ChevronRight size={13} aria-hidden className="ml-1 inline" />
      </Button>
    </nav>
  )
}

/** Opens today's page in the journal. The core creates it if there is none yet. */
async function openToday() {
  try {
    // The wiki is taken from the answer too, as today's page need not lie in the wiki of the page
    // shown now.
    const { wiki, relPath } = await ombrel.wiki.journalDay()
    useApp.getState().openWikiPage(wiki, relPath)
  } catch {
    showActionToast(TEXTS[languageNow()].notOpened, 'error')
  }
}
