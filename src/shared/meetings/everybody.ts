import { lowerCase } from '../text.ts'

/**
 * Returns the names of all people who were in a meeting. `participants` are only those whom the user met, and a text for others
 * has to name the user as well. `userName` is empty if it isn't known.
 */
export function everybodyIn(participants: string[], userName: string): string[] {
  const names = participants.map((name) => name.trim()).filter((name) => name)
  const user = userName.trim()
  if (!user) return names
  // The meeting may know the user by their first name. But "Ann Kim" may be a guest of the user "Ann".
  const places = [user, user.split(/\s/)[0]!].map((own) =>
    names.findIndex((name) => comparable(name) === comparable(own)),
  )
  const place = places.find((at) => at >= 0)
  return place === undefined ? [user, ...names] : names.with(place, user)
}

const comparable = (name: string) => lowerCase(name.normalize('NFC'))
