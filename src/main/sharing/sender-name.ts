import { getShareSenderName } from '../foundation/settings.ts'
import { getIdentity } from '../service/local-service.ts'

/** How the user signs what they send: as typed, else as saved, else by their address. */
export async function senderNameFor(typed = ''): Promise<string> {
  const name = typed.trim() || getShareSenderName()
  if (name) return name
  const { email = '' } = await getIdentity()
  return email.split('@')[0]!
}

/** Chinese names are not taken apart. */
export function firstName(name: string): string {
  const whole = name.trim()
  return /[\u3400-\u9fff]/.test(whole) ? whole : whole.split(/\s+/)[0]!
}
