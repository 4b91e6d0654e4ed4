// The helpers of the skill for Google Workspace, such as "+send", which each do one common thing.

import { calendar } from '../local-service/skills/calendar.ts'
import { eventList } from './calendars.ts'
import { getMail, listMails, snippetOf } from './gmail.ts'
import { deliver, type Mail, mailbox, markRead } from './mailbox.ts'

type Flags = Record<string, unknown>

const DAY_MS = 86_400_000
const said = (value: unknown) => (value === undefined || value === null ? '' : String(value))

/** By service and helper. `me` is the address of the user. */
export const HELPERS: Record<string, (flags: Flags, me: string) => unknown> = {
  'gmail +triage': ({ query, max = 20 }, me) => ({
    messages: listMails({ q: query ?? 'in:inbox is:unread', maxResults: max }, me).messages.map(({ id }) => {
      const { headers, text } = find(id, me)
      return {
        id,
        from: headers.From,
        subject: headers.Subject,
        date: headers.Date,
        snippet: snippetOf(text),
      }
    }),
  }),
  'gmail +read': (flags, me) => {
    const { id, headers, text } = find(idIn(flags), me)
    markRead(me, id)
    return { id, ...headers, body: text }
  },
  'gmail +send': (flags, me) => send(me, flags),
  'gmail +draft': (flags, me) => send(me, { ...flags, draft: true }),
  'gmail +reply': (flags, me) => reply(me, flags, []),
  'gmail +reply-all': (flags, me) => reply(me, flags, ['To', 'Cc']),
  'gmail +forward': (flags, me) => {
    const { headers, text } = find(idIn(flags), me)
    const body = `${said(flags.body)}\n\n---------- Forwarded message ---------\n${text}`
    return send(me, { to: flags.to, subject: `Fwd: ${headers.Subject}`, body, draft: flags.draft })
  },
  'calendar +agenda': ({ days = 1 }, me) => {
    const [from, until] = [Date.now(), Date.now() + Number(days) * DAY_MS]
    return eventList({ timeMin: new Date(from).toISOString(), timeMax: new Date(until).toISOString() }, me)
  },
  'calendar +insert': (flags) => calendar.tools.create_event!.run(flags),
}

/** These came after version 0.16. */
export const LATER_HELPERS = ['gmail +read', 'gmail +draft', 'calendar +quickadd']

const idIn = ({ id, message_id, 'message-id': dashed }: Flags) => id ?? message_id ?? dashed

function find(id: unknown, me: string): Mail {
  const mail = mailbox(me).find((one) => one.id === id)
  if (!mail) throw new Error(`There is no message ${id}.`)
  return mail
}

function reply(me: string, flags: Flags, others: string[]) {
  const { headers, thread, id } = find(idIn(flags), me)
  const to = [headers['Reply-To'] ?? headers.From, ...others.map((name) => headers[name])]
    .filter((one) => one && !one.includes(me))
    .join(', ')
  const subject = `Re: ${headers.Subject?.replace(/^(?:re: )+/i, '')}`
  markRead(me, id)
  return send(me, { to, subject, body: flags.body, draft: flags.draft }, thread)
}

/** With the flag "draft", a mail is only saved. */
function send(me: string, { to, cc, subject, body, draft }: Flags, thread?: string) {
  if (!said(to).includes('@')) throw new Error('The mail needs an address in "to".')
  const headers: Record<string, string> = cc ? { Cc: said(cc) } : {}
  const labels = [draft ? 'DRAFT' : 'SENT']
  const mail = { from: me, to: said(to), subject: said(subject), text: said(body), labels, thread, headers }
  const { id, thread: threadId } = deliver(me, mail)
  return { id, threadId, labelIds: getMail({ id }, me)?.labelIds }
}
