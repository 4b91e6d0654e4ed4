import { CHINESE_CHARACTER } from '../../shared/words/east-asian.ts'
import { ownNames, userNameFor } from '../minutes/prompt/user-name.ts'
import { getIdentity } from '../service/local-service.ts'

/** How the user signs the notes of a meeting: as typed, else as its minutes call them, else by their address. */
export async function senderNameFor(meetingId: string, typed = ''): Promise<string> {
  const name = typed.trim() || userNameFor(meetingId, await ownNames(meetingId))
  if (name) return name
  const { email = '' } = await getIdentity()
  return email.split('@')[0]!
}

/** Chinese names are not taken apart. */
export function firstName(name: string): string {
  const whole = name.trim()
  return CHINESE_CHARACTER.test(whole) ? whole : whole.split(/\s+/)[0]!
}
