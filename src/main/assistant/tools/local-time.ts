// A model that reckons a moment in milliseconds errs by hours, so it gives that of a reminder as the clock on the wall
// shows it, in the `atLocal` of the spec.

import { momentOf } from '../../../shared/days.ts'
import { isRecord, text } from '../../../shared/untrusted.ts'

/** Whether a spec names a local time that is none. */
export function badLocalTime(spec: unknown): boolean {
  const written = localTimeIn(spec)
  return written !== '' && momentOf(written) === null
}

/** The spec with `at` in the place of its `atLocal`, if that is a time. */
export function withLocalTime(spec: unknown): unknown {
  const at = momentOf(localTimeIn(spec))
  if (!isRecord(spec) || at === null) return spec
  const { atLocal, ...others } = spec
  return { ...others, at }
}

function localTimeIn(spec: unknown): string {
  return isRecord(spec) ? text(spec.atLocal) : ''
}
