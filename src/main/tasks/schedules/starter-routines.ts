// Creates the routines that every user begins with. This happens once, so that routines which the user deletes don't
// come back.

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
/** The title of the morning brief in earlier versions, when it was only about mail. */
const DIGEST = 'Morning email digest'
const PREVIEW = 'Evening preview'
const RECAP = 'Weekly recap'

export function seedStarterRoutines(): void {
  // If the file exists but is damaged, the routines were already created, and the user may have changed them.
  if (!file.isWhole()) return
  const titles = readSchedules().map(({ title }) => title)
  const seeded = file.read()
  // Earlier versions recorded this in the settings, for all accounts together. This account may never have had the
  // routines, so its tasks are checked too.
  const earlier = earlierSeedings()
  const hadBrief = seeded.defaultRoutines === true || (earlier.defaultRoutines && titles.length > 0)
  const hadAll =
    seeded.secretaryRoutines === true ||
    (earlier.secretaryRoutines && (titles.includes(BRIEF) || titles.includes(PREVIEW)))

  if (!hadAll) {
    const hasBrief = updateEarlierBrief()
    if (!hadBrief && !hasBrief) add(BRIEF, MORNING_BRIEF, { kind: 'daily', hh: 9, mm: 30 })
    if (!titles.includes(PREVIEW)) add(PREVIEW, EVENING_PREVIEW, { kind: 'daily', hh: 18, mm: 30 })
    if (!titles.includes(RECAP)) add(RECAP, WEEKLY_RECAP, { kind: 'weekly', dow: 5, hh: 17, mm: 0 })
  }
  if (!seeded.defaultRoutines || !seeded.secretaryRoutines) {
    file.write({ ...seeded, defaultRoutines: true, secretaryRoutines: true })
  }
}

/**
 * Gives the morning brief of an earlier version its new instruction and keeps its time. Returns whether there is one.
 */
function updateEarlierBrief(): boolean {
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
