// Gmail's interface to the user's mailbox.

import { clip, inOneLine } from '../../src/shared/text.ts'
import { matches } from './mail-query.ts'
import { type Mail, mailbox } from './mailbox.ts'

type Given = Record<string, unknown>

const MOST = 100

export function listThreads({ q, maxResults }: Given, me: string) {
  const found = search(q, me).map(({ thread }) => thread)
  const ids = [...new Set(found)].slice(0, Number(maxResults ?? MOST))
  const threads = ids.map((id) => ({ id, historyId: historyOf(id, me) }))
  return { threads, resultSizeEstimate: threads.length }
}

export function listMails({ q, maxResults }: Given, me: string) {
  const found = search(q, me).slice(0, Number(maxResults ?? MOST))
  return {
    messages: found.map(({ id, thread }) => ({ id, threadId: thread })),
    resultSizeEstimate: found.length,
  }
}

export function getThread({ id }: Given, me: string) {
  const mails = mailbox(me).filter(({ thread }) => thread === id)
  if (mails.length === 0) return null
  return { id, historyId: historyOf(String(id), me), messages: mails.map(asGmail) }
}

export function getMail({ id }: Given, me: string) {
  const mail = mailbox(me).find((one) => one.id === id)
  return mail ? asGmail(mail) : null
}

/** The newest mails come first. */
function search(query: unknown, me: string): Mail[] {
  return mailbox(me)
    .filter((mail) => matches(mail, String(query ?? '')))
    .sort((a, b) => b.at - a.at)
}

/** The number rises with each mail of the thread. */
function historyOf(thread: string, me: string): string {
  return String(Math.max(...mailbox(me).map((mail) => (mail.thread === thread ? mail.at : 0))))
}

/** The beginning of a mail, as lists show it. */
export const snippetOf = (text: string) => clip(inOneLine(text), 120)

function asGmail({ id, thread, labels, at, text, html, headers }: Mail) {
  const part = (mimeType: string, content: string) => ({
    mimeType,
    body: { size: Buffer.byteLength(content), data: Buffer.from(content).toString('base64url') },
  })
  const plain = part('text/plain', text)
  const body = html
    ? { mimeType: 'multipart/alternative', body: { size: 0 }, parts: [plain, part('text/html', html)] }
    : plain
  return {
    id,
    threadId: thread,
    labelIds: labels,
    snippet: snippetOf(text),
    historyId: String(at),
    internalDate: String(at),
    payload: { ...body, headers: Object.entries(headers).map(([name, value]) => ({ name, value })) },
  }
}
