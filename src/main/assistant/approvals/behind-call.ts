import type { ToolCall } from '../turn.ts'
import { changesEvent, eventBehind } from './event-behind.ts'
import { fileMeant, nameOfFile } from './file-behind.ts'
import { mailBehind } from './mail-behind.ts'

/**
 * What the card says besides the arguments, since ids say nothing to the user: nothing for most calls, and null when it can't
 * be found out.
 */
export async function behindCall(call: ToolCall): Promise<Record<string, string> | null> {
  if (changesEvent(call)) {
    const event = await eventBehind(call)
    return event && { event: event.title, 'on now': event.when, guests: event.guests.join(', ') }
  }
  const fileId = fileMeant(call)
  if (!fileId) return mailBehind(call)
  const file = await nameOfFile(fileId)
  return file === null ? null : { file }
}
