// Whom a change in Google Workspace reaches. Only the fields that stand here are known to reach nobody else: with any other, and for any
// other call, the user is asked first.

import { isRecord } from '../../../shared/untrusted.ts'
import type { Reach } from '../tool.ts'
import { googleCommand, staysDraft } from './google-calls.ts'
import type { SkillCall } from './known-skill.ts'

interface Known {
  /** The fields that name people. */
  people: string[]
  /** All others. "type=user" stands for this value alone, and "start." for whatever is in it. */
  others: string[]
}

const known = (people: string, others: string): Known => ({
  people: people.split(/\s+/),
  others: others.split(/\s+/),
})

const MAIL = known('to cc bcc', 'message_id message-id messageId id draft subject body html')
const EVENT = known(
  'attendee attendees attendees.email calendar calendarId',
  `eventId summary title description location start start. end end. date time duration timezone timeZone recurrence reminders.
  attendees.displayName attendees.optional attendees.responseStatus sendUpdates sendNotifications meet conferenceDataVersion
  conferenceData.createRequest. colorId transparency`,
)
const CHANGES: Readonly<Record<string, Known>> = {
  'gmail +send': MAIL,
  'gmail +reply': MAIL,
  'gmail +reply-all': MAIL,
  'gmail +forward': MAIL,
  // The draft itself says who gets it.
  'gmail users drafts send': known('', 'userId=me id'),
  'calendar +insert': EVENT,
  'calendar events insert': EVENT,
  'calendar events patch': EVENT,
  'calendar acl insert': known(
    'scope.value',
    'calendarId=primary role=freeBusyReader role=reader role=writer scope.type=user scope.type=group sendNotifications',
  ),
  'drive permissions create': known(
    'emailAddress',
    `fileId type=user type=group role=reader role=commenter role=writer sendNotificationEmail emailMessage expirationTime
    supportsAllDrives`,
  ),
}
/** These reach nobody until the user sends them. */
const DRAFTS = ['gmail +draft', 'gmail users drafts create']
/** These change or add a document. Nobody can tell who else reads it. */
const DOCUMENTS = /^(?:docs|sheets|slides|tasks) |^drive (?:\+upload|files (?:create|copy|update))$/

export function googleReaches(call: SkillCall): Reach {
  const command = googleCommand(call)
  if (DRAFTS.includes(command) || staysDraft(call)) return []
  if (DOCUMENTS.test(command)) return 'unknown'
  const { people, others } = Object.hasOwn(CHANGES, command) ? CHANGES[command]! : known('', '')
  const { flags, params, json } = call.inner
  const values = [flags, params, json].flatMap((fields) => valuesIn(fields))
  const isKnown = ({ name, value }: Value) =>
    others.some(
      (one) => one === name || one === `${name}=${value}` || (one.endsWith('.') && name.startsWith(one)),
    )
  const named = values.filter(({ name }) => people.includes(name))
  const isPlain = values.length > 0 && values.every((one) => named.includes(one) || isKnown(one))
  return isPlain ? named.map(({ value }) => String(value)) : 'somebody'
}

interface Value {
  /** With the names of the fields around it, as in "attendees.email". */
  name: string
  value: unknown
}

function valuesIn(value: unknown, name = ''): Value[] {
  if (value === undefined) return []
  if (Array.isArray(value)) return value.flatMap((item) => valuesIn(item, name))
  if (!isRecord(value)) return [{ name, value }]
  return Object.entries(value).flatMap(([key, inner]) => valuesIn(inner, name ? `${name}.${key}` : key))
}
