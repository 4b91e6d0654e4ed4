import { CHINESE_CHARACTER } from '../../shared/words/east-asian.ts'
import { getIdentity } from '../service/local-service.ts'
import { ownNames, userNameFor } from '../summaries/prompt/user-name.ts'

/**
 * Returns the name with which the user signs the notes of a meeting: the one that they have typed, or the name that the
 * summary calls them by, or the first part of their email address.
 */
export async function senderNameFor(meetingId: string, typed = ''): Promise<string> {
  const name = typed.trim() || userNameFor(meetingId, await ownNames(meetingId))
  if (name) return name
  const { email = '' } = await getIdentity()
  return email.split('@')[0]!
}

/** Returns a Chinese name whole, since its parts are not separated. */
export function firstName(name: string): string {
  const whole = name.trim()
  return CHINESE_CHARACTER.test(whole) ? whole : whole.split(/\s+/)[0]!
}
