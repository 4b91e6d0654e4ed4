// Calls of Google Workspace, the skill "gws". Most go to its tool "run", with a service and either a helper such as "+send"
// or a method of Google's interface: the name of the tool says nothing about them.

import { record, text } from '../../../shared/untrusted.ts'
import type { SkillCall } from './skill-calls.ts'

const READING_HELPERS = ['read', 'triage', 'agenda', 'standup-report', 'meeting-prep', 'weekly-digest']
const READING_METHODS = ['get', 'list', 'search', 'export', 'batchget', 'query', 'read']
export const READING_GOOGLE_TOOLS = ['schema', 'extract_id', 'sheet_tabs', 'export_text', 'auth_status']

/** They answer from Google's own manual, or from the link that they were given. */
export const KNOWN_GOOGLE_TOOLS = ['schema', 'extract_id', 'auth_status']

/** What they answer says little more than that it is done. */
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

export function isGoogle({ skillId }: SkillCall): boolean {
  return skillId.toLowerCase() === 'gws'
}

export function isGoogleRun(call: SkillCall): boolean {
  return isGoogle(call) && call.tool.toLowerCase() === 'run'
}

/** A call with both a helper and a method only reads when both do: the skill decides which of them counts. */
export function googleRunWrites({ inner }: SkillCall): boolean {
  const [helper, method] = [helperOf(inner), word(inner.method)]
  return (
    (helper !== '' && !READING_HELPERS.includes(helper)) ||
    (method !== '' && !READING_METHODS.includes(method))
  )
}

/** With a helper, which does nothing besides. */
export function googleRunAddsEvent({ inner }: SkillCall): boolean {
  const adds = ['insert', 'quickadd'].includes(helperOf(inner))
  return adds && word(inner.service) === 'calendar' && !word(inner.method)
}

export function googleRunConfirms({ inner }: SkillCall): boolean {
  return [helperOf(inner), word(inner.method)].every((deed) => !deed || CONFIRMING.includes(deed))
}

/** Whole documents and the values of sheets are long, and of no use when only their beginning is there. */
export function readsGoogleDocument(call: SkillCall): boolean {
  if (!isGoogle(call)) return false
  if (call.tool.toLowerCase() === 'export_text') return true
  const { service, sub_resource, method } = call.inner
  if (!isGoogleRun(call) || word(service) !== 'sheets') return false
  const readsValues = sub_resource === 'values' && (method === 'get' || method === 'batchGet')
  return readsValues || helperOf(call.inner) === 'read'
}

/** Models like to take a helper for a tool: "+agenda" in place of "run" with the helper "+agenda". */
export function withHelperInPlace(call: SkillCall): SkillCall {
  if (!isGoogle(call) || !/^\+[a-z][a-z\d-]*$/i.test(call.tool)) return call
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
