import { getMeeting } from '../../meetings/meeting-store.ts'
import { sendToMainWindow } from '../../windows/main-window.ts'
import { ensureSummary } from '../ensure-summary.ts'
import { postWrapUpCard } from './wrap-up-card.ts'

/** When the summary takes longer than this, the user is doing something else and is not taken to the chat. */
const SOON_MS = 5000

const posted = new Set<string>()

/**
 * Posts the summary of a meeting in the chat, once, and opens the chat unless the user has chosen to stay where they
 * are.
 */
export async function postMeetingWrapUp(id: string, { staysHere = false } = {}): Promise<void> {
  if (!id || posted.has(id)) return
  posted.add(id)
  const askedAt = Date.now()
  const { reason } = await ensureSummary(id).catch(() => ({ reason: 'error' as const }))
  const meeting = await getMeeting(id)
  if (!meeting) return
  const isSoon = Date.now() - askedAt < SOON_MS
  await postWrapUpCard(meeting, reason)
  if (isSoon && !staysHere) sendToMainWindow('open-chat')
}
