// Runs reminders and routines when they are due.

import { desktop } from '../../platform/desktop.ts'
import type { Schedule } from '../../shared/contract/schedules.ts'
import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { isUserBusy, mayBeginUnasked } from '../foundation/running-work.ts'
import { waitForOnline } from '../gateway/online.ts'
import { followClock } from '../tasks/schedules/follow-clock.ts'
import { forgetRetries } from '../tasks/schedules/schedule-retries.ts'
import { changeSchedule, readSchedules } from '../tasks/schedules/schedule-store.ts'
import { canBegin, runScheduledTask } from '../turns/background/scheduled-run.ts'
import { beginWhenFree } from '../turns/turn-slot.ts'
import { begin, isRetryDue, leave, nextAttentionAt, putOff, stepFor } from './schedule-steps.ts'

const LOOK_MS = 30_000
const FIRST_LOOK_MS = 5000
/** What is due this soon gets a timer of its own, and so comes on the second. */
const NEAR_MS = 2 * LOOK_MS
const SOONEST_MS = 1000
/** A computer that wakes up needs a moment for its network, and its user one to sit down. */
const SETTLE_MS = 12_000
const ONLINE_MS = 90_000

/** Until the runner has been started, and while the computer sleeps. */
let isResting = true
let timesAsleep = 0
let nearTimer: NodeJS.Timeout | undefined

/** The tasks whose run has not ended. */
const running = new Set<string>()
/** The tasks that the user wants to run once more and that wait for the assistant. */
const wanted = new Set<string>()
/** The runs that a full disk kept out of the file, where they still seem to be due. */
const unsaved = new Set<string>()

export function startScheduleRunner(): void {
  isResting = false
  desktop.on('suspend', sleep)
  desktop.on('resume', wakeUp)
  setInterval(look, LOOK_MS).unref()
  lookIn(FIRST_LOOK_MS)
}

function sleep(): void {
  timesAsleep++
  isResting = true
  console.log('[schedules] the computer goes to sleep')
}

async function wakeUp(): Promise<void> {
  const slept = timesAsleep
  await delay(SETTLE_MS)
  const isOnline = await waitForOnline(ONLINE_MS)
  if (timesAsleep !== slept) return
  console.log(`[schedules] awake and ${isOnline ? 'online' : 'still offline'}: looking what is due`)
  isResting = false
  look()
}

/** The tasks have changed: one may be due now. Whoever changed them is not held up. */
export function lookSoon(): void {
  lookIn(0)
}

function lookIn(ms: number): void {
  clearTimeout(nearTimer)
  nearTimer = setTimeout(look, ms)
  nearTimer.unref()
}

function look(): void {
  // Once the account has changed, they are nobody's business here. They stay due.
  if (isResting || !mayBeginUnasked()) return
  attempt(followClock)
  const byAttention = readSchedules().sort((a, b) => nextAttentionAt(a) - nextAttentionAt(b))
  for (const schedule of byAttention) attempt(() => attendTo(schedule))
  const wait = Math.min(...readSchedules().map(nextAttentionAt).filter(isAhead)) - Date.now()
  if (wait <= NEAR_MS) lookIn(Math.max(wait, SOONEST_MS))
}

/** What can't be stored of one task is tried again at the next look, and keeps no other from running. */
function attempt(step: () => void): void {
  try {
    step()
  } catch (error) {
    console.error('[schedules] a task could not be changed:', errMsg(error))
  }
}

const isAhead = (moment: number) => moment > Date.now()

function attendTo(schedule: Schedule): void {
  const { id } = schedule
  if (running.has(id)) return
  const now = Date.now()
  const step = stepFor(schedule, now, isUserBusy())
  if (step === 'run') {
    // It stays due in its file until the assistant is free, so that neither a quit nor a crash loses it.
    if (!canBegin(schedule)) beginWhenFree(look)
    else if (saveBegin(schedule, now)) void run(isRetryDue(schedule, now) ? schedule : asFirstTry(schedule))
  } else if (step === 'putOff') {
    changeSchedule(id, (task) => putOff(task, now))
    console.log(`[schedules] ${id} is due in a meeting: put off`)
  } else if (step === 'leave') {
    changeSchedule(id, (task) => leave(task, now))
  }
}

/** Whether the task may run now. A full disk silences no reminder, and makes none ring again and again. */
function saveBegin(schedule: Schedule, now: number): boolean {
  const { id, nextRunAt, retryAt } = schedule
  const moment = `${id} ${retryAt ?? nextRunAt}`
  const hasRun = unsaved.has(moment)
  try {
    changeSchedule(id, (task) => {
      begin(task, now)
      if (hasRun) forgetRetries(task)
    })
    unsaved.delete(moment)
  } catch (error) {
    if (!hasRun) console.error(`[schedules] ${id} runs, but could not be saved: ${errMsg(error)}`)
    unsaved.add(moment)
  }
  return !hasRun
}

/** Runs a task once more, whenever it is due. */
export function runNow(id: string): void {
  const schedule = readSchedules().find((task) => task.id === id)
  if (!schedule || running.has(id) || wanted.has(id)) return
  if (canBegin(schedule)) {
    delete schedule.deferredFromAt
    void run(asFirstTry(schedule))
    return
  }
  wanted.add(id)
  beginWhenFree(() => {
    if (wanted.delete(id)) runNow(id)
  })
}

/** What became of earlier runs is no matter of this one. */
function asFirstTry(schedule: Schedule): Schedule {
  forgetRetries(schedule)
  return schedule
}

async function run(schedule: Schedule): Promise<void> {
  const { id } = schedule
  running.add(id)
  // Whoever wished for it meanwhile gets it now.
  wanted.delete(id)
  try {
    await runScheduledTask(schedule)
  } catch (error) {
    console.error(`[schedules] task ${id} failed: ${errMsg(error)}`)
  } finally {
    running.delete(id)
  }
}
