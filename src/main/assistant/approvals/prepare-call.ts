// What would change something while nobody is there is put before the user as a card, and none of it runs before their word.

import { record } from '../../../shared/untrusted.ts'
import { validateSpec } from '../../tasks/schedules/schedule-spec.ts'
import { badLocalTime, withLocalTime } from '../tools/schedule-timing.ts'
import { didNot, type ToolResult } from '../tools/tool.ts'
import type { HeldCall, Turn } from '../turn.ts'
import { describeCall } from './call-view.ts'
import { fingerprint } from './fingerprint.ts'
import { MOST_PER_RUN } from './proposals.ts'

/** The user may read the card some minutes later. */
const SOON_MS = 5 * 60_000

const PREPARED =
  'PREPARED — not carried out. The user will be shown exactly this action and decides with one tap; you do not need to describe its details. In your message, say in one short clause what you have ready for them (never that it is done, sent or added). Do not call this tool again for the same thing.'
const ENOUGH = 'Two actions are already prepared in this turn — that is the limit. Leave this one out.'
const TOO_LONG =
  'That is too long to show the user in full for approval, so nothing was prepared. Make it shorter (a few short fields), or describe it in your message instead.'
const TOO_LATE =
  'That time has already passed (or is minutes away), so nothing was prepared. Leave it out, or say it in your message instead.'
const BAD_SPEC =
  'The spec is not valid, so nothing was prepared. For a one-off use spec {"kind":"once","atLocal":"YYYY-MM-DD HH:mm"}; for a daily one {"kind":"daily","hh":…,"mm":…}. Call it again with a valid spec, or leave it out.'

export function prepareCall(given: HeldCall, turn: Turn): ToolResult {
  const isSchedule = given.name === 'schedule_task'
  const call = isSchedule
    ? { ...given, args: { ...given.args, spec: withLocalTime(given.args.spec) } }
    : given
  const hindrance = isSchedule ? hindranceIn(call.args.spec) : null
  if (hindrance) return didNot(hindrance)
  if (describeCall(call, 'en').isClipped) return didNot(TOO_LONG)
  const deed = fingerprint(call)
  if (turn.prepared.some((prepared) => fingerprint(prepared) === deed)) return didNot(PREPARED)
  if (turn.prepared.length >= MOST_PER_RUN) return didNot(ENOUGH)
  turn.prepared.push(call)
  return didNot(PREPARED)
}

function hindranceIn(spec: unknown): string | null {
  const { kind, at } = record(spec)
  if (badLocalTime(spec)) return BAD_SPEC
  if (kind === 'once' && Number(at) <= Date.now() + SOON_MS) return TOO_LATE
  try {
    validateSpec(spec)
    return null
  } catch {
    return BAD_SPEC
  }
}
