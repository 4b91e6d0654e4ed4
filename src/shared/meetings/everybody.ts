import { lowerCase } from '../text.ts'

/**
 * Returns the names of all people who were in a meeting. `participants` are only those whom the user met, and a text for others
 * has to name the user as well. `userName` is empty if it isn't known.
 */
export function everybodyIn(participants: string[], userName: string): string[] {
  const names = participants.map((name) => name.trim()).filter((name) => name)
  const user = userName.trim()
  // Only the whole name counts: "Ann Kim" may be a guest of the user "Ann".
  const isListed = names.some((name) => comparable(name) === comparable(user))
  return user && !isListed ? [user, ...names] : names
}

const comparable = (name: string) => lowerCase(name.normalize('NFC'))
