// Gives agents that aren't connected to Ombrel a skill, a folder with instructions, with which they can search the user's knowledge.

import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { copyDirAtomic } from '../foundation/atomic-copy.ts'
import { fromHome } from '../foundation/home-paths.ts'
import { readText } from '../foundation/read-text.ts'
import { readSetting } from '../foundation/settings.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'

/** The folders in which agents look for skills. `app` is the application whose connection makes the skill superfluous. */
const SKILL_FOLDERS: { folder: string; app?: string }[] = [
  { folder: '~/.grok/skills', app: 'grok' },
  { folder: '~/.claude/skills', app: 'claude-code' },
  { folder: '~/.codex/skills', app: 'codex' },
  { folder: '~/.cursor/skills', app: 'cursor' },
  { folder: '~/.gemini/skills' },
  { folder: '~/.config/opencode/skills' },
]

const SKILL = 'ombrel'

/**
 * Installs the skill where its agent is installed, or brings it up to date. `withOmbrel` are the ids of the applications whose
 * settings have an entry of Ombrel.
 */
export async function installAgentSkill(withOmbrel: readonly string[]): Promise<void> {
  const source = bundledSkill()
  if (!source) return
  const needless = new Set([...withOmbrel, ...readSetting('disconnectedAgents')])
  for (const { folder, app } of SKILL_FOLDERS) {
    const skill = join(fromHome(folder), SKILL)
    if (!existsSync(dirname(fromHome(folder)))) continue
    if (app && needless.has(app)) removeSkillOf(app, 'that client has Ombrel already, or was disconnected')
    else if (existsSync(skill) && !isOwnSkill(skill)) {
      console.log(`[agents] ${skill} is not the skill Ombrel installs — left as it is`)
    } else if (versionOf(skill) !== versionOf(source)) await install(source, skill)
  }
}

async function install(source: string, skill: string): Promise<void> {
  await tryOrLog(`[agents] skill install into ${dirname(skill)} failed`, async () => {
    mkdirSync(dirname(skill), { recursive: true })
    await copyDirAtomic(source, skill)
    console.log(`[agents] Ombrel skill v${versionOf(source)} installed → ${skill}`)
  })
}

/** Removes the skill from the agent that belongs to this application. `why` is for the log. */
export function removeSkillOf(appId: string, why: string): void {
  for (const { folder, app } of SKILL_FOLDERS) {
    const skill = join(fromHome(folder), SKILL)
    if (app !== appId || !isOwnSkill(skill)) continue
    tryOrLog(`[agents] could not remove the skill from ${folder}`, () => {
      rmSync(skill, { recursive: true })
      console.log(`[agents] skill removed from ${folder} — ${why}`)
    })
  }
}

function bundledSkill(): string | undefined {
  const { resourcesFolder, applicationFolder } = desktop.application
  return [resourcesFolder, applicationFolder]
    .map((folder) => join(folder, 'agent-skill', SKILL))
    .find((folder) => existsSync(join(folder, 'SKILL.md')))
}

/** A folder of the user's own may have the same name. */
function isOwnSkill(folder: string): boolean {
  const [, front = ''] = readText(join(folder, 'SKILL.md')).split(/^---\s*$/m, 2)
  const isNamed = /^name: *(["']?)ombrel\1\s*$/m.test(front)
  return isNamed && versionIn(front) !== '' && existsSync(join(folder, 'scripts', 'ombrel.py'))
}

const versionOf = (skill: string) => versionIn(readText(join(skill, 'SKILL.md')))
const versionIn = (text: string) => /^version: *(\S+)/m.exec(text)?.[1] ?? ''
