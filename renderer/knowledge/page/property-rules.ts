import { SETTABLE_PROPERTIES } from '../../../src/shared/knowledge/page-properties.ts'

/** These have places of their own: the title in the list, the tags above the properties. */
const HIDDEN_PROPS = ['title', 'name', 'tags']

export const isHidden = (key: string) => HIDDEN_PROPS.includes(key.toLowerCase())

/** Leaves out what can't be part of a key. */
export const keyOf = (typed: string) => typed.replace(/[^A-Za-z0-9_-]/g, '')

/** What may still be added: a key that is there already would lose its value. */
export function newKeys(meta: Record<string, string>): string[] {
  const taken = Object.keys(meta).map((key) => key.toLowerCase())
  return SETTABLE_PROPERTIES.filter((key) => !taken.includes(key))
}
