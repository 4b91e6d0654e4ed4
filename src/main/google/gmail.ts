// Reads the user's mail with the Google tool. Mails are words of other people: none of them may reach the log.

import { list, onlyText, record, trimmed } from '../../shared/untrusted.ts'
import { objectIn } from '../gateway/reply-json.ts'
import { runGws } from './gws-tool.ts'
import { googleHealth, workspaceStatus } from './workspace-status.ts'

export interface ListedThread {
  id: string
  /** Changes with everything that happens to the thread. Empty if Gmail didn't say. */
  historyId: string
}

/** Asks Google, too: a sign-in that it has refused for a while may work again, although nobody has looked since. */
export async function isMailConnected(): Promise<boolean> {
  const { signedIn, expired, services } = await googleHealth()
  return signedIn && !expired && services.includes('gmail')
}

/** Returns the user's address in lower case, or an empty text if nobody knows it. */
export async function mailAddress(): Promise<string> {
  const known = trimmed(workspaceStatus().email)
  const address = known || trimmed((await callGmail(['getProfile'], {}))?.emailAddress)
  return address.toLowerCase()
}

/** Returns the threads that a search in Gmail finds, the newest first; null if it failed. */
export async function listThreads(query: string, most: number): Promise<ListedThread[] | null> {
  const found = await callGmail(['threads', 'list'], { q: query, maxResults: most })
  return (
    found &&
    list(found.threads).flatMap((thread) => {
      const { id, historyId } = record(thread)
      return typeof id === 'string' ? { id, historyId: onlyText(historyId) ?? '' } : []
    })
  )
}

/** Returns a thread with all its mails as Gmail's interface describes them; null if it can't be read. */
export function getThread(id: string): Promise<Record<string, unknown> | null> {
  return callGmail(['threads', 'get'], { id, format: 'full' })
}

async function callGmail(method: string[], params: object): Promise<Record<string, unknown> | null> {
  const given = JSON.stringify({ userId: 'me', ...params })
  const { code, stdout } = await runGws(['gmail', 'users', ...method, '--params', given, '--format', 'json'])
  return code === 0 ? objectIn(stdout) : null
}
