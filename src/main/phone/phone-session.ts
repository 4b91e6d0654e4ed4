// Changes the record of a meeting from the phone (`session.json`) into one that fits this machine.

import { isRecord, parsedJson } from '../../shared/untrusted.ts'

/** The wiki for meetings from the phone that name no valid one. */
const USUAL_WIKI = 'work'

/** Returns the record for a meeting that is stored in `folder`, or null if the phone's record isn't valid. */
export function localizeSession(phoneRecord: string, folder: string): string | null {
  const session = parsedJson(phoneRecord)
  if (!isRecord(session)) return null
  const { wiki } = session
  const local = {
    ...session,
    folder,
    // The meeting store recognizes meetings from the phone by this mode.
    mode: 'ios',
    wiki: typeof wiki === 'string' && /^[a-z\d][a-z\d_-]{0,39}$/.test(wiki) ? wiki : USUAL_WIKI,
    // The phone may have left it open, but nothing is being recorded here.
    status: 'closed',
  }
  return `${JSON.stringify(local, null, 2)}\n`
}
