import type { UpcomingResult } from '../../shared/contract/calendar.ts'
import { errMsg } from '../../shared/text.ts'
import { delay } from '../foundation/delay.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { mcpToolCall } from '../service/tool-client.ts'
import { friendlyError, isNotReady, readAnswer, refusal } from './calendar-answer.ts'

const EVENTS_TIMEOUT_MS = 60_000
const NOT_READY_WAIT_MS = 4000

export type FoundEvents = Omit<UpcomingResult, 'source'>

/** Asks a skill of the local service for events. Never throws: the result says what went wrong. */
export async function askCalendar(
  skill: string,
  tool: string,
  args: Record<string, unknown>,
): Promise<FoundEvents> {
  const call = { skill_id: skill, tool_name: tool, arguments: args }
  const ask = () => mcpToolCall('ombrel__call', call, EVENTS_TIMEOUT_MS)
  try {
    let reply = await ask()
    if (reply.isError && isNotReady(reply.text)) {
      console.log('[calendar] skill not registered yet — retrying in 4s')
      await delay(NOT_READY_WAIT_MS)
      reply = await ask()
    }
    if (reply.isError) return { events: [], error: friendlyError(refusal(reply.text)) }
    return { events: [], ...readAnswer(reply.text) }
  } catch (error) {
    const isForUser = error instanceof ErrorForUser
    return { events: [], error: isForUser ? error.texts[resolveUiLanguage()] : friendlyError(errMsg(error)) }
  }
}
