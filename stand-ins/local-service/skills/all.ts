import { connections } from '../account.ts'
import { calendar } from './calendar.ts'
import { google } from './google.ts'
import { markitdown } from './markitdown.ts'
import { noteTaker } from './note-taker.ts'
import { reminders } from './reminders.ts'
import type { Skill } from './skill.ts'
import { wiki } from './wiki.ts'

/** Skills that need an account at another service. They can be connected here, but do nothing. */
const WITH_AN_ACCOUNT = {
  github: 'GitHub',
  notion: 'Notion',
  slack: 'Slack',
  linear: 'Linear',
}

const skills: Skill[] = [
  noteTaker,
  wiki,
  markitdown,
  calendar,
  reminders,
  google,
  ...Object.entries(WITH_AN_ACCOUNT).map(([id, name]) => ({ id, name, provider: id, tools: {} })),
]

/** The skills that match a query, or all if none does. The status says whether a skill can be used. */
export async function discoverSkills(query = '', limit = skills.length) {
  const connected = await connections()
  const words = query.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []
  const about = (skill: Skill) => JSON.stringify(skill).toLowerCase()
  const fitting = skills.filter((skill) => words.some((word) => about(skill).includes(word)))
  const found = (fitting.length ? fitting : skills).slice(0, limit).map(({ id, name, provider, tools }) => ({
    id,
    name,
    status: provider && !connected.includes(provider) ? 'needs_auth' : 'ready',
    tools: Object.keys(tools),
  }))
  return { skills: found, returned: found.length }
}

export async function callSkill(
  id: string,
  toolName: string,
  given: Record<string, unknown>,
): Promise<unknown> {
  const skill = skills.find((one) => one.id === id)
  if (!skill) throw new ServiceError(`Skill '${id}' not found`)
  if (skill.provider && !(await connections()).includes(skill.provider)) {
    throw new Error(`${skill.name} isn't connected. Connect it at Tools & Agents.`)
  }
  if (!toolName) return { tools: Object.entries(skill.tools).map(([name, { about }]) => ({ name, about })) }
  const tool = skill.tools[toolName]
  if (!tool) throw new Error(`${skill.name} has no tool "${toolName}" here.`)
  return tool.run(given)
}

/** The tools of all skills, with names by which other programs can call them directly. */
export function listSkillTools() {
  return skills.flatMap(({ id, tools }) =>
    Object.entries(tools).map(([name, { about }]) => ({
      name: `${id}__${name}`,
      description: about,
      inputSchema: { type: 'object' },
    })),
  )
}

/** An error of the local service itself, and not of a skill. Its text is sent in another form, by which callers recognise it. */
export class ServiceError extends Error {}
