// The skills of the local service: which are installed and usable, and how Ombrel calls them for its own work.

import type { SkillInfo } from '../../shared/contract/tools.ts'
import { errMsg } from '../../shared/text.ts'
import { list, onlyText, parsedJson, record } from '../../shared/untrusted.ts'
import { changeSettings, readSetting } from '../foundation/settings.ts'
import { sendToolCall } from './tool-client.ts'

const SKILLS_TTL_MS = 60_000

let known: { at: number; list: SkillInfo[] } | null = null

/** Calls a tool of an installed skill and returns its answer as a record. Throws when the skill reports an error. */
export function callSkill(
  skillId: string,
  toolName: string,
  args: Record<string, unknown>,
  timeoutMs: number,
): Promise<Record<string, unknown>> {
  return recordFrom('ombrel__call', { skill_id: skillId, tool_name: toolName, arguments: args }, timeoutMs)
}

async function recordFrom(
  tool: string,
  args: Record<string, unknown>,
  timeoutMs: number,
): Promise<Record<string, unknown>> {
  const { texts, isError } = await sendToolCall(tool, args, timeoutMs)
  const [text = ''] = texts
  const given = record(parsedJson(text))
  if (isError) throw new Error(String(given.message || given.error || text))
  return given
}

/**
 * Returns the installed skills, from a list that is at most a minute old. When the local service can't be asked,
 * returns the last known list.
 */
export async function listInstalledSkills(force = false): Promise<SkillInfo[]> {
  if (known && !force && isFresh(known)) return known.list
  try {
    const { skills } = await recordFrom('ombrel__discover', {}, 15_000)
    known = { at: Date.now(), list: list(skills).flatMap(asSkill) }
    return known.list
  } catch (error) {
    console.warn(`[skills] could not list the skills: ${errMsg(error)}`)
    return known?.list ?? []
  }
}

function asSkill(entry: unknown): SkillInfo[] {
  const { id, name, status } = record(entry)
  return typeof id === 'string'
    ? [{ id, name: onlyText(name) ?? id, status: onlyText(status) ?? 'unknown' }]
    : []
}

function isFresh({ at }: { at: number }): boolean {
  return Date.now() - at < SKILLS_TTL_MS
}

/** Returns the installed skills without waiting, except at the first call. An old list is renewed in the background. */
export async function installedSkillsNow(): Promise<SkillInfo[]> {
  if (!known) return listInstalledSkills()
  if (!isFresh(known)) void listInstalledSkills()
  return known.list
}

/** Returns the name of a skill as far as it is known without asking the local service. */
export function nameOfInstalledSkill(skillId: string): string | undefined {
  return known?.list.find(({ id }) => isSameId(id, skillId))?.name
}

/** Models may write an id in other letters, such as "GWS". */
const isSameId = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/** To be called after a connection to an outside service has changed, since that decides which skills are usable. */
export function invalidateSkillCache(): void {
  known = null
}

/** Switches a skill on or off, and returns those that are off. */
export function setSkillEnabled(id: string, enabled: boolean): string[] {
  const others = readSetting('disabledSkills').filter((other) => other !== id)
  const disabledSkills = enabled ? others : [...others, id]
  changeSettings({ disabledSkills })
  return disabledSkills
}

/** Returns why the assistant must not call a skill now, in words for the model; null when it may. */
export async function skillBlockReason(skillId: string): Promise<string | null> {
  const isMeant = (id: string) => isSameId(id, skillId)
  const isOff = readSetting('disabledSkills').some(isMeant)
  const skill = (await listInstalledSkills()).find(({ id }) => isMeant(id))
  const { id, name } = skill ?? { id: skillId, name: skillId }
  if (isOff) {
    const chip = `>>> [connect:${id}] Open ${name} in Tools`
    return `${name} is switched off in Tools. Tell the user it is off in one sentence, do not call it, and END your reply with the chip line \`${chip}\` so they can switch it on with one click.`
  }
  if (skill?.status === 'needs_auth') {
    const chip = `>>> [connect:${id}] Connect ${name}`
    return `${name} is not set up yet — no key or account is connected. Say so in one sentence, do not call it or retry, and END your reply with the chip line \`${chip}\` — it opens the connect dialog for them.`
  }
  return null
}
