// A call that answers, forwards or sends a mail by its id says neither who gets it nor what stands in it. The user can only
// agree to that when the card says so.

import { inOneLine } from '../../../shared/text.ts'
import { list, parsedJson, record, text } from '../../../shared/untrusted.ts'
import { mcpToolCall } from '../../service/tool-client.ts'
import { isGoogleRun } from '../tools/google-calls.ts'
import { parseSkillCall } from '../tools/skill-calls.ts'
import type { ToolCall } from '../turn.ts'

const PATIENCE_MS = 15_000

type Deed = 'reply' | 'reply-all' | 'forward' | 'send'

/** What such a call does with which mail; a "send" is that of a draft. Null for every other call. */
function mailOf(call: ToolCall): { deed: Deed; id: string } | null {
  const skill = parseSkillCall(call)
  if (!skill || !isGoogleRun(skill)) return null
  const { helper, sub_resource, method, flags, json, params } = skill.inner
  const deed = text(helper).replace(/^\++/, '').toLowerCase()
  const given = { ...record(params), ...record(json), ...record(flags) }
  const id = text(given.message_id ?? given['message-id'] ?? given.messageId ?? given.id)
  if (deed === 'reply' || deed === 'reply-all' || deed === 'forward') return { deed, id }
  const sendsDraft = `${text(sub_resource)} ${text(method)}`.toLowerCase() === 'drafts send'
  return sendsDraft ? { deed: 'send', id } : null
}

/** What the card says besides the arguments: nothing for most calls, and null when it can't be found out. */
export async function mailBehind(call: ToolCall): Promise<Record<string, string> | null> {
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
  const words = deed === 'forward' || deed === 'send' ? textIn(found) : ''
  if (!receivers[deed] && !words) return null
  return { 'goes to': receivers[deed], subject: valuesOf('subject'), 'the mail': words }
}

/** Its headers and parts; nothing when it can't be had. */
async function fetchMail(id: string, isDraft: boolean): Promise<Record<string, unknown>> {
  const inner = {
    service: 'gmail',
    resource: 'users',
    sub_resource: isDraft ? 'drafts' : 'messages',
    method: 'get',
    params: { userId: 'me', id, format: 'full' },
  }
  const sent = { skill_id: 'gws', tool_name: 'run', arguments: inner }
  const answer = await mcpToolCall('ombrel__call', sent, PATIENCE_MS).catch(() => null)
  const found = record(parsedJson(answer?.text ?? ''))
  return record((isDraft ? record(found.message) : found).payload)
}

const DEEPEST = 5

/** The plain text of a mail as Google keeps it, in parts within parts. */
function textIn({ mimeType, body, parts }: Record<string, unknown>, depth = 0): string {
  if (text(mimeType).startsWith('text/plain')) return String(Buffer.from(text(record(body).data), 'base64'))
  if (depth === DEEPEST) return ''
  const words = list(parts).map((part) => textIn(record(part), depth + 1))
  return words.filter(Boolean).join('\n')
}
