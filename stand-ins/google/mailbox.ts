// The user's mailbox at Google. The sample mails are delivered when the mailbox is opened for the first time.

import { randomBytes } from 'node:crypto'
import { inStandIn, readJson, writeWhole } from '../local-service/data-folder.ts'
import { SAMPLE_MAILS } from './sample-mails.ts'

export interface Mail {
  id: string
  thread: string
  /** Gmail's labels, such as INBOX, UNREAD and SENT. */
  labels: string[]
  /** When the mail was sent, in milliseconds since 1970. */
  at: number
  headers: Record<string, string>
  text: string
  html?: string
}

export interface NewMail {
  from: string
  to: string
  subject: string
  text: string
  html?: string
  labels?: string[]
  /** The thread that the mail belongs to, if it isn't the first one. */
  thread?: string
  at?: number
  headers?: Record<string, string>
}

const HOUR_MS = 3_600_000
const file = () => inStandIn('gmail.json')
const newId = () => randomBytes(8).toString('hex')

export function mailbox(me: string): Mail[] {
  const stored = readJson<Mail[]>(file())
  if (stored) return stored
  const mails: Mail[] = []
  for (const { hoursAgo, inThread, ...sample } of SAMPLE_MAILS(me)) {
    const thread = inThread && mails.find(({ headers }) => headers.Subject === inThread)?.thread
    mails.push(asMail({ ...sample, thread, at: Date.now() - hoursAgo * HOUR_MS }))
  }
  save(mails)
  return mails
}

/** Adds a mail, by default one that has just come and is unread. */
export function deliver(me: string, mail: NewMail): Mail {
  const added = asMail(mail)
  save([...mailbox(me), added])
  return added
}

export function markRead(me: string, id: string): void {
  const read = ({ labels, ...mail }: Mail) => ({ ...mail, labels: labels.filter((one) => one !== 'UNREAD') })
  save(mailbox(me).map((mail) => (mail.id === id ? read(mail) : mail)))
}

function save(mails: Mail[]): void {
  writeWhole(file(), JSON.stringify(mails, null, 2))
}

function asMail({ from, to, subject, text, html, labels, thread, at = Date.now(), headers }: NewMail): Mail {
  const id = newId()
  return {
    id,
    thread: thread ?? id,
    labels: labels ?? ['INBOX', 'UNREAD'],
    at,
    headers: {
      From: from,
      To: to,
      Subject: subject,
      Date: new Date(at).toUTCString(),
      'Message-ID': `<${id}@mail.example>`,
      ...headers,
    },
    text,
    html,
  }
}
