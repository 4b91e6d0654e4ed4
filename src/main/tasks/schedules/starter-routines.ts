// The routines that every user begins with. They are set up once: what the user deletes or changes stays that way.

import type { ScheduleSpec } from '../../../shared/contract/schedules.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { earlierSeedings } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { EVENING_PREVIEW, MORNING_BRIEF, WEEKLY_RECAP } from './routine-instructions.ts'
import { changeSchedule, readSchedules } from './schedule-store.ts'
import { createSchedule } from './schedules.ts'

const file = stateFile<Record<string, unknown>>(
  () => dataPath('bot', 'seeded.json'),
  (stored) => stored,
)

const BRIEF = 'Morning brief'
/** What the brief was called when it knew the mail alone. */
const DIGEST = 'Morning email digest'
const PREVIEW = 'Evening preview'
const RECAP = 'Weekly recap'

export function seedStarterRoutines(): void {
  // A damaged note is one all the same: whoever has it has had their routines, and may have rewritten them.
  if (!file.isWhole()) return
  const titles = readSchedules().map(({ title }) => title)
  const seeded = file.read()
  // Versions that noted it in the settings did so for all accounts: this one may never have had any.
  const earlier = earlierSeedings()
  const hadBrief = seeded.defaultRoutines === true || (earlier.defaultRoutines && titles.length > 0)
  const hadAll =
    seeded.secretaryRoutines === true ||
    (earlier.secretaryRoutines && (titles.includes(BRIEF) || titles.includes(PREVIEW)))

  if (!hadAll) {
    const hasBrief = renewBrief()
    if (!hadBrief && !hasBrief) add(BRIEF, MORNING_BRIEF, { kind: 'daily', hh: 9, mm: 30 })
    if (!titles.includes(PREVIEW)) add(PREVIEW, EVENING_PREVIEW, { kind: 'daily', hh: 18, mm: 30 })
    if (!titles.includes(RECAP)) add(RECAP, WEEKLY_RECAP, { kind: 'weekly', dow: 5, hh: 17, mm: 0 })
  }
  if (!seeded.defaultRoutines || !seeded.secretaryRoutines) {
    file.write({ ...seeded, defaultRoutines: true, secretaryRoutines: true })
  }
}

/** The brief of an earlier version learns what it can do now, at the time that the user chose for it. */
function renewBrief(): boolean {
  const earlier = readSchedules().find(({ title }) => title === DIGEST || title === BRIEF)
  if (earlier) {
    changeSchedule(earlier.id, (brief) => {
      brief.title = BRIEF
      brief.instruction = MORNING_BRIEF
    })
  }
  return earlier !== undefined
}

function add(title: string, instruction: string, spec: ScheduleSpec): void {
  createSchedule({ title, instruction, spec, origin: 'user', quotesOthers: false })
}
