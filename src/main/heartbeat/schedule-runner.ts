// Runs scheduled tasks when they are due: reminders, and work for the assistant.

import { desktop } from '../../platform/desktop.ts'
import type { Schedule } from '../../shared/contract/bot-schedules.ts'
import { isPlainReminder } from '../../shared/tasks/plain-reminder.ts'
import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { isAccountLeaving, isUserBusy, mayBeginUnasked } from '../foundation/running-work.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { waitForOnline } from '../gateway/online.ts'
import { adjustToClock } from '../tasks/schedules/record-runs.ts'
import {
  afterBegin,
  afterMiss,
  afterPutOff,
  nextCheckAt,
  stepFor,
  taskToRun,
  taskToRunByHand,
  withoutRetries,
} from '../tasks/schedules/run-state.ts'
import { changeSchedule, readSchedules } from '../tasks/schedules/schedule-store.ts'
import { canBegin, runScheduledTask } from '../turns/scheduled/scheduled-run.ts'
import { beginWhenFree } from '../turns/turn-slot.ts'

const CHECK_MS = 30_000
const FIRST_CHECK_MS = 5000
/** A task that is due within this time gets its own timer, so that it runs on the second. */
const NEAR_MS = 2 * CHECK_MS
const SOONEST_MS = 1000
/** After the computer wakes up, its network needs a moment, and the user needs one to sit down. */
const SETTLE_MS = 12_000
const ONLINE_MS = 90_000

/** True until the runner has been started, and while the computer sleeps. */
let isPaused = true
let timesAsleep = 0
let nearTimer: NodeJS.Timeout | undefined

/** The ids of the tasks that are running. */
const running = new Set<string>()
/** The ids of the tasks that the user has started by hand and that wait until the assistant is free. */
const wanted = new Set<string>()
/** Runs that could not be recorded, such as on a full disk. They still look due in the file and must not begin again. */
const unsaved = new Set<string>()

export function startScheduleRunner(): void {
  isPaused = false
  desktop.on('suspend', sleep)
  desktop.on('resume', wakeUp)
  setInterval(checkTasks, CHECK_MS).unref()
  checkTasksIn(FIRST_CHECK_MS)
}

function sleep(): void {
  timesAsleep++
  isPaused = true
  console.log('[schedules] the computer goes to sleep')
}

async function wakeUp(): Promise<void> {
  const slept = timesAsleep
  await delay(SETTLE_MS)
  const isOnline = await waitForOnline(ONLINE_MS)
  if (timesAsleep !== slept) return
  console.log(`[schedules] awake and ${isOnline ? 'online' : 'still offline'}: looking what is due`)
  isPaused = false
  checkTasks()
}

/** Checks the tasks after the current code has finished. Called when they have changed, since one may be due now. */
export function checkTasksSoon(): void {
  checkTasksIn(0)
}

function checkTasksIn(ms: number): void {
  clearTimeout(nearTimer)
  nearTimer = setTimeout(checkTasks, ms)
  nearTimer.unref()
}

function checkTasks(): void {
  // Nothing begins while the account changes, since the tasks may then belong to another one. They stay due.
  if (isPaused || isAccountLeaving()) return
  attempt(adjustToClock)
  // One moment for the whole check: a task that becomes due during it is still ahead, and gets its timer.
  const now = Date.now()
  const byNextCheck = readSchedules().sort((a, b) => nextCheckAt(a) - nextCheckAt(b))
  for (const schedule of byNextCheck) attempt(() => checkTask(schedule, now))
  const ahead = readSchedules()
    .map(nextCheckAt)
    .filter((moment) => moment > now)
  const wait = Math.min(...ahead) - now
  if (wait <= NEAR_MS) checkTasksIn(Math.max(wait, SOONEST_MS))
}

/** When one task can't be stored, the others still run. The next check tries it again. */
const attempt = (step: () => void) => tryOrLog('[schedules] a task could not be changed', step)

function checkTask(schedule: Schedule, now: number): void {
  const { id } = schedule
  if (running.has(id)) return
  const step = stepFor(schedule, now, isUserBusy())
  if (step === 'run') {
    // The task stays due in its file until the assistant is free, so that neither a quit nor a crash loses it.
    const task = taskToRun(schedule, now)
    // A change of account waits for running work, which may take long. Meanwhile only reminders come, and come on time.
    if (!mayBeginUnasked() && !isPlainReminder(task.instruction)) return
    if (!canBegin(task)) beginWhenFree(checkTasks)
    else if (saveBegin(task, now)) void run(task)
  } else if (step === 'putOff') {
    changeSchedule(id, (task) => afterPutOff(task, now))
    console.log(`[schedules] ${id} is due in a meeting: put off`)
  } else if (step === 'skip') {
    changeSchedule(id, (task) => afterMiss(task, now))
  }
}

/**
 * Records that a run begins, and returns whether it may. On a full disk, where it can't be recorded, a reminder still
 * rings, but only once.
 */
function saveBegin({ id, nextRunAt, retryAt }: Schedule, now: number): boolean {
  const thisRun = `${id} ${retryAt ?? nextRunAt}`
  const hasRun = unsaved.has(thisRun)
  try {
    changeSchedule(id, (task) => {
      const begun = afterBegin(task, now)
      return hasRun ? withoutRetries(begun) : begun
    })
    unsaved.delete(thisRun)
  } catch (error) {
    if (!hasRun) console.error(`[schedules] ${id} runs, but could not be saved: ${errMsg(error)}`)
    unsaved.add(thisRun)
  }
  return !hasRun
}

/** Runs a task now, at the user's wish. Its schedule stays as it is. */
export function runNow(id: string): void {
  const schedule = readSchedules().find((task) => task.id === id)
  if (!schedule || running.has(id) || wanted.has(id)) return
  if (canBegin(schedule)) {
    void run(taskToRunByHand(schedule, Date.now()))
    return
  }
  wanted.add(id)
  beginWhenFree(() => {
    if (wanted.delete(id)) runNow(id)
  })
}

async function run(schedule: Schedule): Promise<void> {
  const { id } = schedule
  running.add(id)
  // If the user has started the task by hand meanwhile, this run is the one that they get.
  wanted.delete(id)
  try {
    await runScheduledTask(schedule)
  } catch (error) {
    console.error(`[schedules] task ${id} failed: ${errMsg(error)}`)
  } finally {
    running.delete(id)
  }
}
