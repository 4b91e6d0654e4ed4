// A reminder that the assistant has prepared is set once the user agrees, which may be hours later.

import { record } from '../../../shared/untrusted.ts'
import { validateSpec } from '../../tasks/schedules/schedule-spec.ts'
import { badLocalTime, withLocalTime } from './schedule-timing.ts'
import type { Args } from './tool.ts'

/** The user may read the card some minutes later. */
const SOON_MS = 5 * 60_000
const MINUTE_MS = 60_000

const TOO_LATE =
  'That time has already passed (or is minutes away), so nothing was prepared. Leave it out, or say it in your message instead.'
const BAD_SPEC =
  'The spec is not valid, so nothing was prepared. For a one-off use spec {"kind":"once","atLocal":"YYYY-MM-DD HH:mm"}; for a daily one {"kind":"daily","hh":…,"mm":…}. Call it again with a valid spec, or leave it out.'

/** The arguments with the time as a moment, by which the card for it lapses. */
export function prepareSchedule(args: Args): { args: Args } | { hindrance: string } {
  const spec = withLocalTime(args.spec)
  const { kind, at } = record(spec)
  if (badLocalTime(spec)) return { hindrance: BAD_SPEC }
  if (kind === 'once' && Number(at) <= Date.now() + SOON_MS) return { hindrance: TOO_LATE }
  try {
    validateSpec(spec)
    return { args: { ...args, spec } }
  } catch {
    return { hindrance: BAD_SPEC }
  }
}

/** A reminder has to be set before it rings. */
export function beforeItRings({ spec }: Args): number {
  const { kind, at } = record(spec)
  return kind === 'once' && Number.isFinite(at) ? (at as number) - MINUTE_MS : Number.POSITIVE_INFINITY
}
