import { EAST_ASIAN } from './east-asian.ts'

const EAST_ASIAN_CHARACTER = new RegExp(`[${EAST_ASIAN}]`)

/** Whether it makes sense to search for this text. A single letter is found everywhere, but 税 is a word. */
export function isSearchable(typed: string): boolean {
  const query = typed.trim()
  return query.length > 1 || EAST_ASIAN_CHARACTER.test(query)
}
