// What piles up otherwise is deleted every day, and not only at the start: a computer may run for months without a restart.

import { pruneAgentLogs } from '../agents/run-log.ts'
import { connectInstalledApps } from '../ai-apps/connect-installed.ts'
import { sweepOldPictures } from '../capture/pictures-folder.ts'
import { isWithin } from '../foundation/is-within.ts'
import { mayBeginUnasked } from '../foundation/running-work.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { deleteOrphanedProgress } from '../tasks/schedules/progress-notes.ts'
import { pruneCopies } from '../workspaces/private-copies.ts'
import { sweepLeftovers } from './leftovers.ts'

const FIRST_MS = 60_000
const DAY_MS = 24 * 60 * 60_000
/** Timers stand still while the computer sleeps, so a single one for a whole day could take weeks. */
const LOOK_MS = 60 * 60_000

export function startDailyTidying(): void {
  let tidiedAt = Date.now()
  setTimeout(tidy, FIRST_MS).unref()
  const tidyDaily = async () => {
    if (isWithin(DAY_MS, tidiedAt) || !mayBeginUnasked()) return
    tidiedAt = Date.now()
    await tidy()
    // An application may have been installed since the start.
    await tryOrLog('[agents] not all applications are connected', connectInstalledApps)
  }
  setInterval(tidyDaily, LOOK_MS).unref()
}

async function tidy(): Promise<void> {
  for (const step of [sweepLeftovers, sweepOldPictures, deleteOrphanedProgress, pruneAgentLogs, pruneCopies])
    await tryOrLog(`[files] ${step.name} failed`, step)
}
