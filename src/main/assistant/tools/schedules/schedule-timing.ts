// How the model gives the timing of a scheduled task.

import type { ScheduleSpec } from '../../../../shared/contract/bot-schedules.ts'
import { momentOf } from '../../../../shared/dates/days.ts'
import { isRecord, record, text } from '../../../../shared/untrusted.ts'
import { objectWith } from '../../tool.ts'

const FIELDS: Record<string, { type: string; [more: string]: unknown }> = {
  kind: { type: 'string', enum: ['once', 'daily', 'weekly', 'monthly', 'every'] },
  atLocal: {
    type: 'string',
    description:
      "once, a calendar time: the local date and time as 'YYYY-MM-DD HH:mm' (24-hour), e.g. tomorrow at 9am → '2026-11-16 09:00'. Use it whenever the moment is a day or a clock time. Give either at or atLocal, not both.",
  },
  at: {
    type: 'number',
    description:
      "once, a relative time: epoch milliseconds of the moment, computed from the current epoch in this turn's context (e.g. 'in 10 minutes' = current epoch + 600000)",
  },
  hh: { type: 'number', description: 'All but once: local hour, 0-23' },
  mm: { type: 'number', description: 'All but once: minute, 0-59 (default 0)' },
  days: {
    type: 'array',
    items: { type: 'number' },
    description:
      'daily: optional day-of-week filter, 0 = Sunday … 6 = Saturday; weekdays are [1,2,3,4,5]. ONE daily task with days covers "every weekday at 11:00", never one task per day',
  },
  dow: {
    type: 'number',
    description: 'weekly: day of week, 0 = Sunday … 6 = Saturday. monthly with nth: the weekday of the rule',
  },
  day: {
    type: 'number',
    description:
      'monthly: day of month, 1-31 (short months clamp to their last day), or -1 for the last day. Either day, or nth with dow',
  },
  nth: {
    type: 'number',
    description:
      'monthly: the nth weekday, 1-5 with dow (2nd Tuesday = nth 2, dow 2), or -1 for the last such weekday',
  },
  n: { type: 'number', description: 'every: interval in days, 1-365' },
  firstDay: {
    type: 'string',
    description:
      "every: the day of the first run as 'YYYY-MM-DD', if that is not today. 'Every second Friday' is n 14 with the first of these Fridays. A task that is changed without it keeps its days",
  },
}

export const TIMING = objectWith(['kind'], FIELDS)

/** Without the descriptions of the fields, for a second tool with the same timing. */
export const TIMING_IN_SHORT = {
  ...TIMING,
  properties: Object.fromEntries(
    Object.entries(FIELDS).map(([name, { description, ...type }]) => [name, type]),
  ),
}

/**
 * Replaces `atLocal` in a spec with the timestamp `at`, if it is a valid time. Models are often wrong by hours when
 * they compute a timestamp themselves, so they give the local time.
 */
export function withLocalTime(spec: unknown): unknown {
  const { atLocal, ...others } = record(spec)
  const at = momentOf(text(atLocal))
  return at === null ? spec : { ...others, at }
}

/** Whether a spec has an `atLocal` that isn't a valid time. */
export const badLocalTime = (spec: unknown) => text(record(withLocalTime(spec)).atLocal) !== ''

/** The whole timing of a task, of which the model has given the kind and what changes. */
export function changedTiming(changes: unknown, before: ScheduleSpec): unknown {
  const spec = withLocalTime(changes)
  if (!isRecord(spec)) return spec
  const given = Object.fromEntries(Object.entries(spec).filter(([, value]) => value !== null))
  const { kind, at, hh, mm = 0, day, nth } = given
  if (kind === 'once') {
    // "An hour later" changes the time alone.
    const isSameDay = before.kind === 'once' && at === undefined && hh !== undefined
    return isSameDay ? { kind, at: new Date(before.at).setHours(Number(hh), Number(mm), 0, 0) } : given
  }
  return {
    ...before,
    // Without the day of the first run, the task keeps its days.
    firstDay: undefined,
    ...(hh !== undefined && { mm }),
    // The 5th of a month takes the place of its first Friday, and the other way round.
    ...(day !== undefined && { nth: undefined }),
    ...(nth !== undefined && { day: undefined }),
    ...given,
  }
}
