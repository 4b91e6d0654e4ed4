import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { PagePlace } from '../../../src/shared/contract/knowledge.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { dayOf, type JournalDay, neighbours } from './journal-rules.ts'

/** Buttons that lead from the page of one day in the journal to others. */
export function JournalDays({ page, days }: { page: PagePlace; days: JournalDay[] }) {
  const day = dayOf(page.relPath)
  if (!day) return null
  const { before, after } = neighbours(days, { wiki: page.wiki, day })
  const open = (other?: string) => () => useApp.getState().openWikiPage(page.wiki, `raw/journal/${other}.md`)
  return (
    <nav aria-label="Days" className="-ml-2 flex items-center gap-1">
      <Button
        variant="quiet"
        size="sm"
        icon={<ChevronLeft size={13} />}
        disabled={!before}
        title={before ? `Previous day page (${before})` : 'No earlier day page'}
        onClick={open(before)}
      >
        {before ?? 'Earlier'}
      </Button>
      <Button variant="quiet" size="sm" onClick={() => void openToday()}>
        Today
      </Button>
      <Button
        variant="quiet"
        size="sm"
        disabled={!after}
        title={after ? `Next day page (${after})` : 'No later day page'}
        onClick={open(after)}
      >
        {after ?? 'Later'}
        <ChevronRight size={13} aria-hidden className="ml-1 inline" />
      </Button>
    </nav>
  )
}

/** Opens today's page in the journal. The core creates it if there is none yet. */
async function openToday() {
  try {
    const { wiki, relPath } = await ombrel.wiki.journalDay()
    useApp.getState().openWikiPage(wiki, relPath)
  } catch {
    showActionToast("Couldn't open today's page", 'error')
  }
}
