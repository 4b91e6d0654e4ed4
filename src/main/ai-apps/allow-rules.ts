// Lets Claude Code and Antigravity use those tools of the local service that only read, without asking the user each time.

import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { isRecord, list, parsedJson, record } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'
import { OWN_SERVER } from '../service/supervision/service-binary.ts'
import { mcpListTools } from '../service/tool-client.ts'
import { mayChangeAppsUnasked } from './app-state.ts'
import { addMember, removeMember, replaceValue } from './settings-files/json-member.ts'
import { memberOf, readJsonObject, valueIn } from './settings-files/json-settings.ts'
import { rewriteFile, SettingsRefused } from './settings-files/rewrite-file.ts'

const claudeSettings = () => join(homedir(), '.claude', 'settings.local.json')
const antigravitySettings = () => join(homedir(), '.gemini', 'antigravity-cli', 'settings.json')

/** This rule allows every tool of the server, even those that change something. Earlier versions wrote it. */
const ALL_TOOLS = `mcp__${OWN_SERVER}`

const READ_ONLY = new RegExp(
  [
    'wiki__(?:search|read_page|list_pages|grep)',
    'note-taker__(?:past_meetings|get_session|check_progress)',
    '[a-z\\d-]+__(?:list|get|search|read)(?:_\\w+)?',
  ]
    .map((names) => `^${names}$`)
    .join('|'),
  'i',
)

/**
 * Creates the settings file if Claude Code is there without one. Also needed when the user has disconnected Claude Code, since its
 * runs for Ombrel go by these rules.
 */
export async function ensureClaudePermissions(): Promise<void> {
  if (!existsSync(dirname(claudeSettings()))) return
  await allowReading(claudeSettings(), 'claude', (tools) => ({
    wanted: tools.map((tool) => `${ALL_TOOLS}__${tool}`),
    unwanted: ALL_TOOLS,
  }))
}

/** Does nothing without a settings file of Antigravity. The agent may also read web pages then. */
export async function ensureAntigravityPermissions(): Promise<void> {
  if (!isRecord(readJson(antigravitySettings()))) return
  await allowReading(antigravitySettings(), 'antigravity', (tools) => ({
    wanted: ['read_url(*)', ...tools.map((tool) => `mcp(${OWN_SERVER}/${tool})`)],
  }))
}

/** Whether Antigravity may use any tool of Ombrel without asking. */
export function antigravityRulesPresent(): boolean {
  const { allow } = record(record(readJson(antigravitySettings())).permissions)
  return list(allow).some((rule) => String(rule).startsWith(`mcp(${OWN_SERVER}/`))
}

const REFRESH_MS = 1500
let timer: NodeJS.Timeout | undefined
let refreshing = Promise.resolve()

/** Looks at the rules of both agents again soon. Several calls in a row lead to one look. */
export function refreshAllowRules(): void {
  clearTimeout(timer)
  timer = setTimeout(() => {
    refreshing = refreshing.then(ensureClaudePermissions).then(ensureAntigravityPermissions)
  }, REFRESH_MS).unref()
}

interface Rules {
  wanted: string[]
  unwanted?: string
}

async function allowReading(
  path: string,
  agent: string,
  rulesFor: (tools: string[]) => Rules,
): Promise<void> {
  if (!mayChangeAppsUnasked()) return
  try {
    // The tools are asked for first, so that no rule is lost that the user allows in the meantime.
    const tools = (await mcpListTools()).filter((tool) => READ_ONLY.test(tool))
    if (tools.length === 0) return
    const result = rewriteFile(path, (text) => withRules(text, rulesFor(tools)))
    if (!result.ok) console.warn(`[agents] ${agent} permissions stay as they are: ${result.error}`)
    else if (result.changed)
      console.log(`[agents] ${agent} permissions allow ${tools.length} read-only tools`)
  } catch (error) {
    console.warn(`[agents] tools unknown, ${agent} permissions stay as they are: ${errMsg(error)}`)
  }
}

function withRules(current: string | null, rules: Rules): string {
  if (current === null) return `${JSON.stringify({ permissions: { allow: rules.wanted } }, null, 2)}\n`
  if (!isRecord(parsedJson(current))) throw new SettingsRefused('syntax', 'the file does not parse')
  const text = withList(current)
  const allowed = valueIn(memberOf(valueIn(memberOf(readJsonObject(text), 'permissions')!), 'allow')!)
  const present = allowed.children!.map(({ value }) => value)
  // An item that isn't a text has no value here.
  const unwanted = present.findIndex((rule) => rule !== undefined && rule === rules.unwanted)
  if (unwanted >= 0) return withRules(removeMember(text, allowed, allowed.children![unwanted]!), rules)
  const missing = rules.wanted.find((rule) => !present.includes(rule))
  return missing === undefined ? text : withRules(addMember(text, allowed, { value: missing }), rules)
}

/** Returns the text with an empty list of rules if there was none. */
function withList(text: string): string {
  const root = readJsonObject(text)
  const permissions = memberOf(root, 'permissions')
  if (!permissions) return addMember(text, root, { name: 'permissions', value: { allow: [] } })
  const fields = valueIn(permissions)
  if (fields.type !== 'object') throw new SettingsRefused('shape', 'permissions is not an object')
  const allow = memberOf(fields, 'allow')
  if (!allow) return addMember(text, fields, { name: 'allow', value: [] })
  return valueIn(allow).type === 'array' ? text : replaceValue(text, allow, [])
}
