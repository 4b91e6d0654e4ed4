// Reads a thread of mails as Gmail's interface describes it: who wrote when, and whether it was a person.

import { type Mailbox, mailboxesIn } from '../../../shared/mail-addresses.ts'
import { inOneLine } from '../../../shared/text.ts'
import { list, number, onlyText, record, text, texts } from '../../../shared/untrusted.ts'

const SUBJECT_CHARS = 140
const MOST_PEOPLE = 5
const MOST_HEADER_CHARS = 10_000

/** The last mail of a thread, as far as it decides who has to answer. The ledger stores this too. */
export interface ThreadState {
  /** When the last mail was sent, in milliseconds since 1970; 0 if unknown. */
  lastAt: number
  /** Whether the user has written it. */
  fromMe: boolean
  /** Whether a mail of the thread is in the inbox. */
  inbox: boolean
  /** Whether the last mail is from or for a program, and not a person. */
  auto: boolean
}

export interface MailThread extends ThreadState {
  id: string
  historyId: string
  subject: string
  /** The names of the other people, the latest first. */
  people: string[]
  /** All mails, the oldest first. */
  mails: ThreadMail[]
}

export interface ThreadMail {
  /** The name of the sender, or else the address. */
  from: string
  fromMe: boolean
  /** Whether the mail is addressed to the user, and not only copied to them. */
  toMe: boolean
  at: number
  auto: boolean
  /** The mail as Gmail has sent it. */
  source: Record<string, unknown>
}

/** The words by which the addresses of programs can be recognised, before their "@". */
const PROGRAM =
  /(?:^|[._+-])(?:no-?reply|do-?not-?reply|notifications?|notify|mailer-daemon|postmaster|bounces?|newsletters?|news|updates?|digest|alerts?|billing|receipts?|invoices?|marketing|promo)(?=$|[._+-])/i
const REMOVED = ['TRASH', 'SPAM']
const NOT_SENT = ['DRAFT', ...REMOVED]
const BULK = ['CATEGORY_PROMOTIONS', 'CATEGORY_SOCIAL', 'CATEGORY_FORUMS', 'CATEGORY_UPDATES']

/** Returns null if the thread can't be read, or has no mails but drafts and deleted ones. `me` is the user's address. */
export function readThread(json: unknown, me: string): MailThread | null {
  const { id, historyId, messages } = record(json)
  if (typeof id !== 'string') return null
  const sources = list(messages)
    .map(record)
    .filter(({ labelIds }) => !texts(labelIds).some((label) => NOT_SENT.includes(label)))
  const mails = sources.map((source) => readMail(source, me)).sort((one, other) => one.at - other.at)
  const last = mails.at(-1)
  if (!last) return null
  return {
    id,
    historyId: onlyText(historyId) ?? '',
    subject: inOneLine(headerOf(mails[0]!.source, 'Subject')).slice(0, SUBJECT_CHARS) || '(no subject)',
    people: peopleIn(mails.slice(-2), me),
    mails,
    lastAt: last.at,
    fromMe: last.fromMe,
    inbox: sources.some(({ labelIds }) => texts(labelIds).includes('INBOX')),
    auto: last.fromMe ? isForPrograms(last, me) : last.auto,
  }
}

/** Returns whether the user has deleted all mails of a thread. */
export function isDeleted(json: unknown): boolean {
  const mails = list(record(json).messages).map((mail) => texts(record(mail).labelIds))
  return mails.length > 0 && mails.every((labels) => labels.some((label) => REMOVED.includes(label)))
}

function readMail(source: Record<string, unknown>, me: string): ThreadMail {
  const labels = texts(source.labelIds)
  const [sender] = addressesIn(headerOf(source, 'From'))
  // Anybody can write the user's address as the sender, but only the user's own mails get this label.
  const fromMe = labels.includes('SENT')
  return {
    from: sender?.name ?? '',
    fromMe,
    toMe: addressesIn(headerOf(source, 'To')).some(({ address }) => address === me),
    at: number(source.internalDate),
    auto: !fromMe && (isProgram(sender) || isSentByProgram(source, labels)),
    source,
  }
}

const isProgram = (one?: Mailbox) => PROGRAM.test(one?.address.split('@')[0] ?? '')

function isSentByProgram(source: Record<string, unknown>, labels: string[]): boolean {
  const submitted = headerOf(source, 'Auto-Submitted').trim().toLowerCase()
  return (
    labels.some((label) => BULK.includes(label)) ||
    headerOf(source, 'List-Unsubscribe') !== '' ||
    headerOf(source, 'List-Id') !== '' ||
    /bulk|list|junk|auto_reply/i.test(headerOf(source, 'Precedence')) ||
    (submitted !== '' && submitted !== 'no')
  )
}

function isForPrograms({ source }: ThreadMail, me: string): boolean {
  const others = addressesIn(headerOf(source, 'To')).filter(({ address }) => address !== me)
  return others.length > 0 && others.every(isProgram)
}

function peopleIn(mails: ThreadMail[], me: string): string[] {
  const names = mails.toReversed().flatMap(({ source, from, fromMe }) => {
    const addressed = ['To', 'Cc'].flatMap((header) => addressesIn(headerOf(source, header)))
    const others = addressed.filter(({ address }) => address !== me).map(({ name }) => name)
    return fromMe ? others : [from, ...others]
  })
  return [...new Set(names)].filter(Boolean).slice(0, MOST_PEOPLE)
}

function headerOf({ payload }: Record<string, unknown>, wanted: string): string {
  const header = list(record(payload).headers)
    .map(record)
    .find(({ name }) => text(name).toLowerCase() === wanted.toLowerCase())
  return text(header?.value).slice(0, MOST_HEADER_CHARS)
}

/** The people in a header, each with a name, which may be the address. */
function addressesIn(header: string): Mailbox[] {
  return mailboxesIn(header).flatMap(({ name, address }) =>
    address ? { name: name || address, address } : [],
  )
}
