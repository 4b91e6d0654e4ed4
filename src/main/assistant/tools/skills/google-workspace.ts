import { record, text } from '../../../../shared/untrusted.ts'
import { speaksOf } from '../../trust/speaks-of.ts'
import { CHANGES_EVENT, invitesNobody } from './events.ts'
import { fileMeant, nameOfFile } from './file-behind.ts'
import {
  addsGoogleEvent,
  googleDeed,
  googleOthersWords,
  googleShortcut,
  googleWrites,
  isRun,
  readsGoogleDocument,
  withHelperInPlace,
} from './google-calls.ts'
import type { KnownSkill, SkillCall } from './known-skill.ts'
import { lookUp } from './look-up.ts'
import { mailBehind } from './mail-behind.ts'

export const googleWorkspace: KnownSkill = {
  name: { en: 'Google Workspace', zh: 'Google 服务' },
  inPlainForm: withHelperInPlace,
  deed: googleDeed,
  writes: googleWrites,
  othersWords: googleOthersWords,
  answersWithDocument: readsGoogleDocument,
  title: googleShortcut,
  findEvent: (call) => (changesEvent(call) ? () => findEvent(record(call.inner.params)) : null),
  async behind(call) {
    const fileId = fileMeant(call)
    if (!fileId) return mailBehind(call)
    const file = await nameOfFile(fileId)
    return file === null ? null : { file }
  },
  isGrave: (call) => (addsGoogleEvent(call) && invitesNobody(call) ? false : null),
  isAskedFor: (call, turn) => addsGoogleEvent(call) && invitesNobody(call) && speaksOf('events', turn),
  mayBePrepared: (call) => googleShortcut(call) !== null,
}

function changesEvent(call: SkillCall): boolean {
  const { service, resource, method } = call.inner
  const isOfEvents = `${text(service)} ${text(resource)}`.toLowerCase() === 'calendar events'
  return isRun(call) && isOfEvents && CHANGES_EVENT.test(text(method))
}

async function findEvent({
  calendarId = 'primary',
  eventId,
}: Record<string, unknown>): Promise<Record<string, unknown> | null> {
  const inner = { service: 'calendar', resource: 'events', method: 'get', params: { calendarId, eventId } }
  const found = await lookUp('gws', 'run', inner)
  return text(found.id) === text(eventId) ? found : null
}
