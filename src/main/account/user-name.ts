import { inOneLine } from '../../shared/text.ts'
import { readSetting } from '../foundation/settings.ts'
import { accountDisplayName } from '../gateway/gateway.ts'

/** Returns the user's name; an empty text while it is unknown. */
export async function userName(): Promise<string> {
  const chosen = readSetting('shareSenderName') || readSetting('whoIsSpeaking').selfName
  return inOneLine(chosen || (await accountDisplayName()))
}
