// What calls of Google Workspace do. Most go to its tool "run", with a service and either a helper such as "+send" or a method
// of Google's interface: the name of the tool says nothing about them.

import type { Texts } from '../../../../shared/interface-language.ts'
import { record, text, trimmed } from '../../../../shared/untrusted.ts'
import type { Turn } from '../../turn.ts'
import type { Deed, SkillCall } from './known-skill.ts'

const READING_HELPERS = ['read', 'triage', 'agenda', 'standup-report', 'meeting-prep', 'weekly-digest']
const READING_METHODS = ['get', 'list', 'search', 'export', 'batchget', 'query', 'read']
const READING_TOOLS = ['schema', 'extract_id', 'sheet_tabs', 'export_text', 'auth_status']

/** Tools that answer from Google's own manual, or from the link that they were given. */
const KNOWN_TOOLS = ['schema', 'extract_id', 'auth_status']

/** Deeds whose answer says little more than that they are done. */
const CONFIRMING = [
  ...['send', 'reply', 'reply-all', 'forward', 'draft', 'insert', 'quickadd', 'append', 'write', 'upload'],
  ...['create', 'update', 'patch', 'delete', 'trash', 'modify', 'batchupdate'],
]

const SERVICES: Record<string, string> = {
  agenda: 'calendar',
  insert: 'calendar',
  append: 'sheets',
  write: 'docs',
  upload: 'drive',
  send: 'gmail',
  reply: 'gmail',
  'reply-all': 'gmail',
  forward: 'gmail',
  triage: 'gmail',
}

export function isRun({ tool }: SkillCall): boolean {
  return tool.toLowerCase() === 'run'
}

/** A call with both a helper and a method only reads when both do: the skill decides which of them counts. */
export function googleWrites(call: SkillCall): boolean | null {
  if (!isRun(call)) return READING_TOOLS.includes(call.tool.toLowerCase()) ? false : null
  const [helper, method] = [helperOf(call.inner), word(call.inner.method)]
  return (
    (helper !== '' && !READING_HELPERS.includes(helper)) ||
    (method !== '' && !READING_METHODS.includes(method))
  )
}

export function googleOthersWords(call: SkillCall): Turn['othersWords'] | null {
  if (KNOWN_TOOLS.includes(call.tool.toLowerCase())) return 'none'
  if (!isRun(call)) return null
  const deeds = [helperOf(call.inner), word(call.inner.method)]
  const confirms = deeds.every((deed) => !deed || CONFIRMING.includes(deed))
  return googleWrites(call) && confirms ? 'none' : 'read'
}

/** Whether a call adds an event by a helper, which does nothing besides. */
export function addsGoogleEvent({ inner }: SkillCall): boolean {
  const adds = ['insert', 'quickadd'].includes(helperOf(inner))
  return adds && word(inner.service) === 'calendar' && !word(inner.method)
}

export function googleDeed(call: SkillCall): Deed {
  const { service, helper, resource, sub_resource, method, ...said } = call.inner
  const named = [resource, sub_resource, method].map((part) => text(part).trim()).filter(Boolean)
  return {
    verb: helper || method || call.tool,
    things: [resource, sub_resource].join(' '),
    route: [isRun(call) ? '' : call.tool, service, helper, named.join(' ')],
    said,
  }
}

const CREATE_EVENT: Texts = { en: 'Create a calendar event', zh: '建一个日历日程' }

const SHORTCUTS: Record<string, Texts> = {
  'gmail +send': { en: 'Send an email', zh: '发一封邮件' },
  'gmail +reply': { en: 'Reply to an email', zh: '回一封邮件' },
  'gmail +draft': { en: 'Save an email draft', zh: '存一封邮件草稿' },
  'calendar +insert': CREATE_EVENT,
  'calendar +quickadd': CREATE_EVENT,
}

/** What a call does, when it is one of the shortcuts and nothing besides. */
export function googleShortcut(call: SkillCall): Texts | null {
  const { service, helper, resource, sub_resource, method } = call.inner
  const isMore = resource || sub_resource || method || 'dry_run' in call.inner
  if (isMore || !isRun(call)) return null
  const shortcut = `${trimmed(service)} ${trimmed(helper).replace(/^\+*/, '+')}`.toLowerCase()
  return Object.hasOwn(SHORTCUTS, shortcut) ? SHORTCUTS[shortcut]! : null
}

export function readsGoogleDocument(call: SkillCall): boolean {
  if (call.tool.toLowerCase() === 'export_text') return true
  const { service, sub_resource, method } = call.inner
  if (!isRun(call) || word(service) !== 'sheets') return false
  const readsValues = sub_resource === 'values' && (method === 'get' || method === 'batchGet')
  return readsValues || helperOf(call.inner) === 'read'
}

/** Models like to take a helper for a tool: "+agenda" in place of "run" with the helper "+agenda". */
export function withHelperInPlace(call: SkillCall): SkillCall {
  if (!/^\+[a-z][a-z\d-]*$/i.test(call.tool)) return call
  const inner: SkillCall['inner'] = { ...call.inner }
  if (!word(inner.helper)) inner.helper = call.tool
  if (!word(inner.service)) inner.service = serviceOf(inner)
  return { ...call, tool: 'run', inner }
}

function serviceOf(inner: SkillCall['inner']): unknown {
  const helper = helperOf(inner)
  if (helper !== 'read') return Object.hasOwn(SERVICES, helper) ? SERVICES[helper] : undefined
  const flags = record(inner.flags)
  if (flags.spreadsheet || flags.range) return 'sheets'
  return flags.id || flags.message_id ? 'gmail' : undefined
}

/** Without the "+" that it may be written with. */
function helperOf(inner: SkillCall['inner']): string {
  return word(inner.helper).replace(/^\++/, '')
}

function word(value: unknown): string {
  return text(value).trim().toLowerCase()
}
