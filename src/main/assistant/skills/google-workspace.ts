// What Ombrel knows about the skill for Google Workspace.

import { list, record, text } from '../../../shared/untrusted.ts'
import { isGroupCalendar } from '../../calendar/google-calendars.ts'
import { marksOfAccount, readMeta } from '../../google/google-account.ts'
import { CHANGES_EVENT, invitesNobody } from './events.ts'
import { explainMailId } from './explain-mail-id.ts'
import {
  addsGoogleEvent,
  googleAction,
  googleOthersWords,
  googleShortcut,
  googleWrites,
  isRun,
  readsGoogleDocument,
  savesMailDraft,
  withHelperInPlace,
} from './google-calls.ts'
import { refusedRemoval } from './google-removals.ts'
import { withFileHandedOver } from './hand-over-file.ts'
import type { KnownSkill, SkillCall } from './known-skill.ts'
import { lookUp } from './look-up.ts'

export const googleWorkspace: KnownSkill = {
  name: { en: 'Google Workspace', zh: 'Google 服务' },
  inPlainForm: withHelperInPlace,
  action: googleAction,
  account: marksOfAccount,
  writes: googleWrites,
  othersWords: googleOthersWords,
  answersWithDocument: readsGoogleDocument,
  title: googleShortcut,
  findEvent: (call) => (changesEvent(call) ? () => findEvent(record(call.inner.params)) : null),
  async explainIds(call) {
    const fileId = driveFileId(call)
    if (!fileId) return explainMailId(call)
    const file = await driveFileName(fileId)
    return file === null ? null : { file }
  },
  isSmall(call) {
    if (savesMailDraft(call)) return 'changes'
    return addsGoogleEvent(call) && invitesNobody(call) && 'adds'
  },
  mayBePrepared: (call) => googleShortcut(call) !== null,
  refuses: refusedRemoval,
  after: withFileHandedOver,
}

function changesEvent(call: SkillCall): boolean {
  const { service, resource, method } = call.inner
  const isOfEvents = `${text(service)} ${text(resource)}`.toLowerCase() === 'calendar events'
  return isRun(call) && isOfEvents && CHANGES_EVENT.test(text(method))
}

/** The id of the file that a call is about, or an empty text. */
function driveFileId(call: SkillCall): string {
  const isOfDrive = isRun(call) && text(call.inner.service).toLowerCase() === 'drive'
  return isOfDrive ? text(record(call.inner.params).fileId) : ''
}

/** The user must see which file they share, but the call contains only its id. Returns null if the file can't be found. */
async function driveFileName(fileId: string): Promise<string | null> {
  const inner = { service: 'drive', resource: 'files', method: 'get', params: { fileId, fields: 'id,name' } }
  const { id, name } = await lookUp('gws', 'run', inner)
  return text(id) === fileId && text(name) ? text(name) : null
}

async function findEvent({
  calendarId = 'primary',
  eventId,
}: Record<string, unknown>): Promise<Record<string, unknown> | null> {
  const inner = { service: 'calendar', resource: 'events', method: 'get', params: { calendarId, eventId } }
  const found = await lookUp('gws', 'run', inner)
  if (text(found.id) !== text(eventId)) return null
  const calendar = text(calendarId).toLowerCase()
  return calendar === 'primary' || calendar === readMeta().email?.toLowerCase()
    ? found
    : { ...found, attendees: peopleOf(calendar, found) }
}

/**
 * In the calendar of a colleague, Google marks them as "self". They notice each change, even of an event without
 * guests.
 */
function peopleOf(calendar: string, { attendees }: Record<string, unknown>): Record<string, unknown>[] {
  const guests = list(attendees).map((guest): Record<string, unknown> => ({ ...record(guest), self: false }))
  const isListed = guests.some(({ email }) => text(email).toLowerCase() === calendar)
  return isListed || isGroupCalendar(calendar) ? guests : [...guests, { email: calendar }]
}
