/*
 * Picks the wiki for a capture: that of the active session's meeting if it has one, and otherwise
 * the one from the settings.
 */
import { getKnowledgeWiki } from '../foundation/settings.ts'
import { listMeetings } from '../meetings/meeting-store.ts'
import { getActiveSession } from '../service/active-session.ts'

const RECENT_MEETINGS = 20

/** What is captured during a meeting goes where the meeting goes. */
export async function resolveCaptureWiki(): Promise<string> {
  // An error in the lookup and an empty wiki name both lead to the fallback.
  return (await wikiOfRunningMeeting().catch(() => null)) || getKnowledgeWiki()
}

async function wikiOfRunningMeeting(): Promise<string | undefined> {
  const session = await getActiveSession()
  if (!session) return undefined
  const meetings = await listMeetings(RECENT_MEETINGS)
  return meetings.find(({ id }) => id === session.id)?.wiki
}
