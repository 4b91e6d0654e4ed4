// Creates the routines that every user begins with. This happens once, so that routines which the user deletes don't
// come back.

import type { ScheduleSpec } from '../../../shared/contract/bot-schedules.ts'
import { INTERFACE_LANGUAGES, type Texts } from '../../../shared/interface-language.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { readSetting, resolveUiLanguage } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { EVENING_PREVIEW, MORNING_BRIEF, WEEKLY_RECAP, withNewWords } from './routine-instructions.ts'
import { changeSchedule, readSchedules } from './schedule-store.ts'
import { createSchedule } from './schedules.ts'

const file = stateFile<Record<string, unknown>>(
  () => dataPath('bot', 'seeded.json'),
  (stored) => stored,
)

const BRIEF = { en: 'Morning brief', zh: '早间简报' }
/** The title of the morning brief in earlier versions, when it was only about mail. */
const DIGEST = 'Morning email digest'
const PREVIEW = { en: 'Evening preview', zh: '晚间预览' }
/** The weekly recaps are kept, and recognised by these titles. */
const RECAP = { en: 'Weekly recap', zh: '每周回顾' }

const STARTERS: { title: Texts; instruction: Texts }[] = [
  { title: BRIEF, instruction: MORNING_BRIEF },
  { title: PREVIEW, instruction: EVENING_PREVIEW },
  { title: RECAP, instruction: WEEKLY_RECAP },
]

export function seedStarterRoutines(): void {
  // If the file exists but is damaged, the routines were already created, and the user may have changed them.
  if (!file.isWhole()) return
  const titles = readSchedules().map(({ title }) => title)
  const isThere = (title: Texts) => Object.values(title).some((name) => titles.includes(name))
  const seeded = file.read()
  // Earlier versions recorded this in the settings, for all accounts together. This account may never have had the
  // routines, so its tasks are checked too.
  const hadBrief =
    seeded.defaultRoutines === true || (readSetting('defaultRoutinesSeeded') && titles.length > 0)
  const hadAll =
    seeded.secretaryRoutines === true ||
    (readSetting('secretaryRoutinesSeeded') && (isThere(BRIEF) || isThere(PREVIEW)))

  if (!hadAll) {
    const hasBrief = updateEarlierBrief()
    if (!hadBrief && !hasBrief) add(BRIEF, MORNING_BRIEF, { kind: 'daily', hh: 9, mm: 30 })
    if (!isThere(PREVIEW)) add(PREVIEW, EVENING_PREVIEW, { kind: 'daily', hh: 18, mm: 30 })
    if (!isThere(RECAP)) add(RECAP, WEEKLY_RECAP, { kind: 'weekly', dow: 5, hh: 17, mm: 0 })
  }
  renewWords()
  if (seeded.routinesOfOmbrel) return
  giveToOmbrel()
  file.write({ ...seeded, defaultRoutines: true, secretaryRoutines: true, routinesOfOmbrel: true })
}

/** The routines need mail, calendar and to-dos, which coding agents can't read. The user can still choose one. */
function giveToOmbrel(): void {
  const titles = STARTERS.flatMap(({ title }) => Object.values(title))
  for (const { id, title, runner, workspaceId } of readSchedules()) {
    const isOpen = runner === undefined && workspaceId === undefined
    if (isOpen && titles.includes(title)) changeSchedule(id, (routine) => ({ ...routine, runner: 'ombrel' }))
  }
}

function renewWords(): void {
  for (const { id, instruction } of readSchedules()) {
    const renewed = withNewWords(instruction)
    if (renewed !== instruction) changeSchedule(id, (routine) => ({ ...routine, instruction: renewed }))
  }
}

/** Translates the routines into the language of the interface, except those that the user has reworded. */
export function translateStarterRoutines(): void {
  const language = resolveUiLanguage()
  for (const { id, title, instruction } of readSchedules()) {
    const starter = STARTERS.find((texts) =>
      INTERFACE_LANGUAGES.some(
        (written) => texts.title[written] === title && texts.instruction[written] === instruction,
      ),
    )
    if (!starter || starter.title[language] === title) continue
    const translated = { title: starter.title[language], instruction: starter.instruction[language] }
    changeSchedule(id, (routine) => ({ ...routine, ...translated }))
  }
}

/**
 * Gives the morning brief of an earlier version its new instruction and keeps its time. Returns whether there is one.
 */
function updateEarlierBrief(): boolean {
  const titles = [DIGEST, ...Object.values(BRIEF)]
  const earlier = readSchedules().find(({ title }) => titles.includes(title))
  if (earlier) {
    const language = resolveUiLanguage()
    const asNew = { title: BRIEF[language], instruction: MORNING_BRIEF[language] }
    changeSchedule(earlier.id, (brief) => ({ ...brief, ...asNew }))
  }
  return earlier !== undefined
}

function add(title: Texts, instruction: Texts, spec: ScheduleSpec): void {
  const language = resolveUiLanguage()
  createSchedule({
    title: title[language],
    instruction: instruction[language],
    spec,
    origin: 'user',
    quotesOthers: false,
  })
}
