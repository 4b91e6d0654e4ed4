import { getMeeting } from '../../meetings/meeting-store.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import { ensureFinalize } from '../finalize.ts'
import { postWrapUpCard } from './wrap-up-card.ts'

/** After a longer wait the user is somewhere else, and stays there. */
const SOON_MS = 5000

const posted = new Set<string>()

/** Puts what a meeting came to into the chat, once, and goes there unless the user has chosen another place. */
export async function postMeetingWrapUp(id: string, { staysHere = false } = {}): Promise<void> {
  if (!id || posted.has(id)) return
  posted.add(id)
  const askedAt = Date.now()
  await ensureFinalize(id).catch(() => {})
  const meeting = await getMeeting(id)
  if (!meeting) return
  const isSoon = Date.now() - askedAt < SOON_MS
  await postWrapUpCard(meeting)
  if (isSoon && !staysHere) sendToMainWindow('open-chat')
}
