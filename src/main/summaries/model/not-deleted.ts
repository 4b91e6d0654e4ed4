import { folderForId, hasSession } from '../../meetings/meeting-folders.ts'
import type { SummaryPrompt } from '../prompt/prompt.ts'

/**
 * To be called before each question to a model: while the last one was thinking, the user may have deleted the meeting,
 * and then nobody else gets it.
 */
export function assureNotDeleted({ id }: SummaryPrompt): void {
  if (!hasSession(folderForId(id))) throw new Error('the meeting has been deleted')
}
