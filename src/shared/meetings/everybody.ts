import { mentionsName } from '../words/mentions.ts'

/**
 * Returns the names of all people who were in a meeting. `participants` are only those whom the user met, and a text for others
 * has to name the user as well. `userName` is empty if it isn't known.
 */
export function everybodyIn(participants: string[], userName: string): string[] {
  const names = participants.map((name) => name.trim()).filter((name) => name)
  const user = userName.trim()
  const isListed = names.some((name) => mentionsName(name, user) || mentionsName(user, name))
  return user && !isListed ? [user, ...names] : names
}
