// What the routine "Weekly recap" wrote is kept per week, so that the assistant can still tell about a week whose chat has
// long gone.

import { existsSync } from 'node:fs'
import type { BotMessage } from '../../shared/contract/chat.ts'
import type { DateWindow } from '../../shared/dates/date-window.ts'
import { atLocal, dayOf, shiftDay, startOf } from '../../shared/dates/days.ts'
import { taskOf } from '../../shared/tasks/task-line.ts'
import { clip } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { entriesOf } from '../foundation/read-folder.ts'
import { readText } from '../foundation/read-text.ts'

const RECAP_CHARS = 1200
const MOST_WEEKS = 2

const RECAP_TITLES = ['Weekly recap', '每周回顾', '每週回顧']

/** Whether a scheduled task is the one that writes them. */
export function isWeeklyRecap(title: string): boolean {
  return RECAP_TITLES.includes(title)
}

/** The Monday of a moment's week. */
function weekOf(at: number): string {
  return dayOf(startOf('week', 0, new Date(at)))
}

function recapPath(week: string): string {
  return dataPath('bot', 'weekly', `${week}.md`)
}

/** Keeps the recap of this week, in the place of an earlier one. */
export function saveWeeklyRecap(recap: string, at = Date.now()): void {
  const week = weekOf(at)
  if (recap.trim()) writeFileAtomicSync(recapPath(week), `# Week of ${week}\n\n${recap.trim()}\n`)
}

/** The recaps of the latest two weeks that a question is about; empty when there are none. */
export function weeklyRecapsIn({ from, to }: Pick<DateWindow, 'from' | 'to'>): string {
  return entriesOf(dataPath('bot', 'weekly'))
    .flatMap(({ name }) => /^(\d{4}-\d{2}-\d{2})\.md$/.exec(name)?.[1] ?? [])
    .filter((week) => atLocal(week) <= to && atLocal(shiftDay(week, 7)) > from)
    .sort()
    .reverse()
    .slice(0, MOST_WEEKS)
    .flatMap((week) => {
      const recap = readText(recapPath(week)).replace(/^# .*/, '').trim()
      return recap ? `Weekly recap, week of ${week}:\n${clip(recap, RECAP_CHARS)}` : []
    })
    .join('\n\n')
}

/** Keeps the recaps that the chat still has from before they were kept. */
export function keepEarlierRecaps(rows: readonly BotMessage[]): void {
  rows.forEach((row, at) => {
    if (!isWeeklyRecap(taskOf(row, rows[at - 1]) ?? '')) return
    if (!existsSync(recapPath(weekOf(row.ts)))) saveWeeklyRecap(row.content, row.ts)
  })
}
