// A call that answers, forwards or sends a mail by its id says neither who gets it nor what stands in it. The user can only
// agree to that when the card says so.

import { inOneLine } from '../../../../shared/text.ts'
import { list, record, text } from '../../../../shared/untrusted.ts'
import { htmlToText } from '../../../documents/formats/html-text.ts'
import { isRun } from './google-calls.ts'
import type { SkillCall } from './known-skill.ts'
import { lookUp } from './look-up.ts'

type Part = Record<string, unknown>
type Deed = 'reply' | 'reply-all' | 'forward' | 'send'

/** What such a call does with which mail; a "send" is that of a draft. Null for every other call. */
function mailOf(call: SkillCall): { deed: Deed; id: string } | null {
  if (!isRun(call)) return null
  const { helper, sub_resource, method, flags, json, params } = call.inner
  const deed = text(helper).replace(/^\++/, '').toLowerCase()
  const given = { ...record(params), ...record(json), ...record(flags) }
  // Nobody gets it yet, and it can be read among the drafts.
  if (given.draft === true) return null
  const id = text(given.message_id ?? given['message-id'] ?? given.messageId ?? given.id)
  if (deed === 'reply' || deed === 'reply-all' || deed === 'forward') return { deed, id }
  const sendsDraft = `${text(sub_resource)} ${text(method)}`.toLowerCase() === 'drafts send'
  return sendsDraft ? { deed: 'send', id } : null
}

/** What the card says besides the arguments: nothing for most calls, and null when it can't be found out. */
export async function mailBehind(call: SkillCall): Promise<Record<string, string> | null> {
  const mail = mailOf(call)
  if (!mail) return {}
  const { deed, id } = mail
  const found = id ? await fetchMail(id, deed === 'send') : {}
  const headers = list(found.headers).map(record)
  const valuesOf = (...names: string[]) =>
    headers
      .filter(({ name }) => names.includes(text(name).toLowerCase()))
      .map(({ value }) => inOneLine(text(value)))
      .join(', ')
  const answered = valuesOf('reply-to') || valuesOf('from')
  const receivers: Record<Deed, string> = {
    reply: answered,
    'reply-all': [answered, valuesOf('to', 'cc')].filter(Boolean).join(', '),
    // They stand among its arguments.
    forward: '',
    send: valuesOf('to', 'cc', 'bcc'),
  }
  // Who is answered knows the mail.
  const parts = deed === 'forward' || deed === 'send' ? partsOf(found) : []
  const words = textIn(parts)
  const attached = parts.map(({ filename }) => text(filename)).filter(Boolean)
  if (!receivers[deed] && !words) return null
  return {
    'goes to': receivers[deed],
    subject: valuesOf('subject'),
    'the mail': words,
    attached: attached.join(', '),
  }
}

/** Its headers and parts; nothing when it can't be had. */
async function fetchMail(id: string, isDraft: boolean): Promise<Part> {
  const inner = {
    service: 'gmail',
    resource: 'users',
    sub_resource: isDraft ? 'drafts' : 'messages',
    method: 'get',
    params: { userId: 'me', id, format: 'full' },
  }
  const found = await lookUp('gws', 'run', inner)
  return record((isDraft ? record(found.message) : found).payload)
}

const DEEPEST = 5

/** Its parts within parts, as Google keeps them. */
function partsOf(part: Part, depth = 0): Part[] {
  const inner = depth < DEEPEST ? list(part.parts).map(record) : []
  return [part, ...inner.flatMap((one) => partsOf(one, depth + 1))]
}

/** As whoever gets it reads it: the plain text beside a formatted one may say something else. */
function textIn(parts: Part[]): string {
  const textsOf = (type: string) =>
    parts
      .filter(({ mimeType, filename }) => text(mimeType).startsWith(type) && !filename)
      .map(({ body }) => String(Buffer.from(text(record(body).data), 'base64')))
      .join('\n')
  return htmlToText(textsOf('text/html')).trim() || textsOf('text/plain')
}
