import { SETTABLE_PROPERTIES } from '../../../src/shared/knowledge/page-properties.ts'

/** Properties that are shown elsewhere on the page, and therefore not in the list of properties. */
const HIDDEN_PROPS = ['title', 'name', 'tags']

export const isHidden = (key: string) => HIDDEN_PROPS.includes(key.toLowerCase())

/** Removes characters that the name of a property can't contain. */
export const keyOf = (typed: string) => typed.replace(/[^A-Za-z0-9_-]/g, '')

/** Returns the properties that can be added. Adding one that the page already has would overwrite its value. */
export function newKeys(meta: Record<string, string>): string[] {
  const taken = Object.keys(meta).map((key) => key.toLowerCase())
  return SETTABLE_PROPERTIES.filter((key) => !taken.includes(key))
}
