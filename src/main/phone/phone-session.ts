import { isRecord, parsedJson } from '../../shared/untrusted.ts'

/** Where the phone's meetings go that name no wiki. */
const USUAL_WIKI = 'work'

/** The phone's record of a meeting as that of a meeting in this folder; null when it is none. */
export function localizeSession(phones: string, folder: string): string | null {
  const session = parsedJson(phones)
  if (!isRecord(session)) return null
  const { wiki } = session
  const local = {
    ...session,
    folder,
    // By this the store knows where it comes from.
    mode: 'ios',
    wiki: typeof wiki === 'string' && /^[a-z\d][a-z\d_-]{0,39}$/.test(wiki) ? wiki : USUAL_WIKI,
    // Nobody records it here.
    status: 'closed',
  }
  return `${JSON.stringify(local, null, 2)}\n`
}
