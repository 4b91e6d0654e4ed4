// The assistant can prepare a scheduled task, which is then created once the user approves it. That may be hours later,
// so the time must still make sense then.

import { record } from '../../../../shared/untrusted.ts'
import { validateSpec } from '../../../tasks/schedules/schedule-spec.ts'
import type { Args } from '../../tool.ts'
import { badLocalTime, withLocalTime } from './schedule-timing.ts'

/** A time that is sooner than this is too late, since the user needs some minutes to read the card. */
const SOON_MS = 5 * 60_000
const MINUTE_MS = 60_000

const TOO_LATE =
  'That time has already passed (or is minutes away), so nothing was prepared. Leave it out, or say it in your message instead.'
const BAD_SPEC =
  'The spec is not valid, so nothing was prepared. For a one-off use spec {"kind":"once","atLocal":"YYYY-MM-DD HH:mm"}; for a daily one {"kind":"daily","hh":…,"mm":…}. Call it again with a valid spec, or leave it out.'

/** Returns the arguments with the local time as a timestamp, or the problem with them as a text for the model. */
export function prepareSchedule(args: Args): { args: Args } | { problem: string } {
  const spec = withLocalTime(args.spec)
  const { kind, at } = record(spec)
  if (badLocalTime(spec)) return { problem: BAD_SPEC }
  if (kind === 'once' && Number(at) <= Date.now() + SOON_MS) return { problem: TOO_LATE }
  try {
    validateSpec(spec)
    return { args: { ...args, spec } }
  } catch {
    return { problem: BAD_SPEC }
  }
}

/** The time until which the user can approve a prepared task: a minute before it is due. */
export function latestApproval({ spec }: Args): number {
  const { kind, at } = record(spec)
  return kind === 'once' && Number.isFinite(at) ? (at as number) - MINUTE_MS : Number.POSITIVE_INFINITY
}
