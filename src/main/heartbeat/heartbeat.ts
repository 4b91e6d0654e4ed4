// The clock of the check-ins, the reviews and the reminders of open loops, which the setting "Proactive check-ins" switches off.

import { desktop } from '../../platform/desktop.ts'
import type { HeartbeatSettings } from '../../shared/contract/heartbeat.ts'
import { isOutboxEmpty, sayNext } from '../chat/outbox.ts'
import { isForced } from '../followups/mode.ts'
import { mayBeginUnasked } from '../foundation/running-work.ts'
import { changeSettings, readSetting } from '../foundation/settings.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { endUnaskedTurn } from '../turns/turn-slot.ts'
import { checkInIfDue, dropOutdatedCheckIn, renewCards } from './check-in/check-in.ts'
import { writeFirstChecklist } from './check-in/checklist.ts'
import { dropOutdatedFollowUps, raiseFollowUps } from './follow-ups/raise-follow-ups.ts'
import { gatesNow } from './gates.ts'
import { postUnasked } from './post-unasked.ts'
import { reviewDay } from './review/evening-review.ts'
import { deliverReview } from './review/morning-delivery.ts'

const CHECK_MS = 60_000
const AT_ONCE_MS = 3000
/**
 * What has waited while the computer was off must not greet the user the moment they open it. But some people shut it again after
 * five minutes.
 */
const CHECKS_TO_SETTLE = 2

/**
 * The steps that need the assistant, the most important first. Each returns whether it has taken a turn. The finished review comes
 * before the open loops, since it can be told at the end of their message.
 */
const STEPS = [deliverReview, raiseFollowUps, reviewDay, checkInIfDue]

let checksToSkip = 0
let isAtWork = false

export function startHeartbeat(): void {
  writeFirstChecklist()
  settle()
  desktop.on('resume', settle)
  setInterval(beat, CHECK_MS).unref()
  if (isForced()) setTimeout(beat, AT_ONCE_MS).unref()
}

function settle(): void {
  checksToSkip = isForced() ? 0 : CHECKS_TO_SETTLE
}

/** Does what is due now. Called every minute. */
export async function beat(): Promise<void> {
  if (isAtWork || !isSwitchedOn() || !mayBeginUnasked() || !readSetting('onboarded')) return
  if (checksToSkip > 0) {
    checksToSkip--
    return
  }
  isAtWork = true
  await attempt(dropOutdatedCheckIn)
  await attempt(renewCards)
  // After one turn of the assistant, the next step waits for another minute: the user may want the assistant too.
  for (const step of STEPS) if (await attempt(step)) break
  await attempt(dropOutdatedFollowUps)
  // A turn takes a while, in which the user may have switched the heartbeat off, begun to change the account, or shut the
  // computer.
  if (isSwitchedOn() && mayBeginUnasked() && checksToSkip === 0) await attempt(sayWaiting)
  isAtWork = false
}

/** Changes the settings. Once they switch the heartbeat off, a turn that has begun asks the model nothing more. */
export function changeHeartbeat(patch: Record<string, unknown>): HeartbeatSettings {
  changeSettings({ heartbeat: patch })
  const settings = readSetting('heartbeat')
  if (!settings.enabled) endUnaskedTurn()
  return settings
}

const isSwitchedOn = () => readSetting('heartbeat').enabled

/** When one step fails, the others still run. */
const attempt = <Result>(step: () => Result) => tryOrLog(`[heartbeat] ${step.name} failed`, step)

/** Says what waits in the outbox, if this is a good moment. */
async function sayWaiting(): Promise<void> {
  if (!isOutboxEmpty()) await sayNext(await gatesNow(), postUnasked)
}
