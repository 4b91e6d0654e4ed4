// Takes the arguments of a call apart, for those who judge each of its values.

import { isRecord } from '../../../shared/untrusted.ts'
import type { SkillCall } from './known-skill.ts'

export type FieldValue = [name: string, value: unknown]

/** All single values, with the names of the fields around them, as in "attendees.email". */
export function valuesIn(value: unknown, name = ''): FieldValue[] {
  if (value === undefined) return []
  if (Array.isArray(value)) return value.flatMap((item) => valuesIn(item, name))
  if (!isRecord(value)) return [[name, value]]
  return Object.entries(value).flatMap(([key, inner]) => valuesIn(inner, name ? `${name}.${key}` : key))
}

const MOMENT =
  /^(?:\d{4}-\d\d-\d\d(?:[T ]\d\d:\d\d[\d:.]*(?:Z|[+-]\d\d:?\d\d)?)?|\d{1,2}:\d\d(?::\d\d)?(?: ?[ap]m)?)$/i

/** Whether a value is a date or a time, and nothing else. */
export const isMoment = (value: unknown) => typeof value === 'string' && MOMENT.test(value.trim())

/** All texts in a call besides those in the given fields, dates and times aside. */
export function textsBeside(fields: readonly string[], inner: Record<string, unknown>): string[] {
  const others = Object.entries(inner).filter(([name]) => !fields.includes(name))
  return valuesIn(Object.fromEntries(others)).flatMap(([, value]) =>
    typeof value === 'string' && !isMoment(value) ? [value] : [],
  )
}

/** Hurried models pass null for each field that they don't want to change, and the skill may take that for an empty one. */
export const withoutNulls = (call: SkillCall): SkillCall => ({
  ...call,
  inner: Object.fromEntries(Object.entries(call.inner).filter(([, value]) => value !== null)),
})
