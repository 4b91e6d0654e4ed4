// Whom a change in Google Workspace reaches. Only the fields that stand here are known to reach nobody else: with any other, and for any
// other call, the user is asked first.

import type { Reach } from '../tool.ts'
import { type FieldValue, valuesIn } from './field-values.ts'
import { googleCommand } from './google-calls.ts'
import type { SkillCall } from './known-skill.ts'

/**
 * By the call: the fields that name people, and all others. "type=user" stands for this value alone, and "start." for whatever is in it.
 * To send a draft isn't among these: it may have been written while the model had a stranger's mail before it.
 */
const CHANGES: [command: RegExp, people: string, others: string][] = [
  [
    /^gmail \+(?:send|draft|reply|reply-all|forward)$/,
    'to cc bcc',
    'message_id message-id messageId id draft subject body html',
  ],
  // Only the folder itself says who gets this.
  [
    /^drive (?:\+upload|files (?:create|copy|update))$/,
    '',
    `parent parents addParents removeParents fileId file path name mimeType description starred fields supportsAllDrives`,
  ],
  [
    /^calendar (?:\+insert|events (?:insert|patch))$/,
    'attendee attendees attendees.email calendar calendarId',
    `eventId summary title description location start start. end end. date time duration timezone timeZone recurrence reminders.
    attendees.displayName attendees.optional attendees.responseStatus sendUpdates sendNotifications meet conferenceDataVersion
    conferenceData.createRequest. colorId transparency eventType status=confirmed status=tentative visibility=default
    visibility=private visibility=confidential`,
  ],
  [/^calendar (?:\+|events )quickadd$/, 'text calendar calendarId', 'sendUpdates'],
  [
    /^calendar acl insert$/,
    'scope.value',
    'calendarId=primary role=freeBusyReader role=reader scope.type=user scope.type=group sendNotifications',
  ],
  [
    /^drive permissions create$/,
    'emailAddress',
    `fileId type=user type=group role=reader role=commenter sendNotificationEmail emailMessage expirationTime
    supportsAllDrives`,
  ],
]
/** These change or add a document. Nobody can tell who else reads it. */
export const CHANGES_DOCUMENT = /^(?:docs|sheets|slides|tasks) /

/**
 * A formula can send what else stands in the sheet to any address, from whichever cell of a line. With escapes inside a text, nobody can
 * tell what it says.
 */
const CALLS_WEB = /(?:image|import[a-z]{1,9}|hyperlink)(?:\s|\\[nrt])*\(|\\\\u/i

export function googleReaches(call: SkillCall): Reach {
  const command = googleCommand(call)
  if (CHANGES_DOCUMENT.test(command)) {
    const callsWeb = command.startsWith('sheets ') && CALLS_WEB.test(JSON.stringify(call.inner))
    return callsWeb ? 'somebody' : 'unknown'
  }
  const known = CHANGES.find(([calls]) => calls.test(command))
  if (!known) return 'somebody'
  const [people, others] = known.slice(1).map((names) => String(names).split(/\s+/))
  const values = fieldsOf(call)
  const named = values.filter(([name]) => people!.includes(name))
  const isKnown = ([name, value]: FieldValue) =>
    others!.some(
      (one) => [name, `${name}=${value}`].includes(one) || (one.endsWith('.') && name.startsWith(one)),
    )
  const isPlain = values.length > 0 && values.every((one) => named.includes(one) || isKnown(one))
  if (!isPlain) return 'somebody'
  // A draft reaches nobody until the user sends it.
  if (command === 'gmail +draft') return []
  if (people![0] === '') return 'unknown'
  // A text invites those whose addresses it contains.
  return named.map(([name, value]) => (name === 'text' ? withAddress(String(value)) : String(value)))
}

const withAddress = (words: string) => (words.match(/\S+[@＠]\S+/g) ?? []).join(' ')

const fieldsOf = ({ inner: { flags, params, json } }: SkillCall): FieldValue[] =>
  [flags, params, json].flatMap((given) => valuesIn(given))

/** The ids of the folders into which a call puts a file. */
export const foldersIn = (call: SkillCall) =>
  fieldsOf(call).flatMap(([name, id]) =>
    ['parent', 'parents', 'addParents'].includes(name) && id ? [String(id)] : [],
  )
