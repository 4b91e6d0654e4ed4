import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { byCharacters } from '../../../src/shared/text.ts'

export interface JournalDay {
  wiki: string
  /** YYYY-MM-DD */
  day: string
}

/** Returns the day of a journal page, such as "2026-09-29"; undefined for other pages. */
export function dayOfJournal(relPath: string): string | undefined {
  return /^raw\/journal\/(\d{4}-\d{2}-\d{2})\.md$/.exec(relPath)?.[1]
}

/** Returns the days that have a journal page, the earliest first. */
export function journalDaysIn(pages: WikiPageMeta[]): JournalDay[] {
  return pages
    .flatMap(({ wiki, relPath }) => {
      const day = dayOfJournal(relPath)
      return day ? [{ wiki, day }] : []
    })
    .sort((one, other) => byCharacters(one.day, other.day))
}

/** Returns the nearest days before and after `day` that have a page in the same wiki. */
export function neighbours(
  days: JournalDay[],
  { wiki, day }: JournalDay,
): { before?: string; after?: string } {
  const own = days.filter((other) => other.wiki === wiki).map((other) => other.day)
  return { before: own.findLast((other) => other < day), after: own.find((other) => other > day) }
}
