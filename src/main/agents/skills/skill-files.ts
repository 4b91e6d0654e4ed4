// Finds the skills of the user's coding agents: folders with a file SKILL.md, which says at its beginning what the skill is for.

import { lstat, readdir, readlink } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve, sep } from 'node:path'
import type { AgentId } from '../../../shared/agent-profiles.ts'
import { readFront, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { inOneLine } from '../../../shared/text.ts'
import { onlyText, record } from '../../../shared/untrusted.ts'
import { readJson, readTextStart } from '../../foundation/read-text.ts'

export interface Skill {
  name: string
  description: string
  /** When it was added; 0 if that is unknown or somebody else has added it. */
  addedAt: number
}

const SKILL_FILE = 'SKILL.md'
const MOST_DEPTH = 4
const MOST_FOLDERS = 5000
const NO_SKILLS = new Set(['node_modules', '.venv', 'venv', '.git', '__pycache__', 'dist', 'build'])
/** The front matter of a skill is short, but the file may have any size. */
const HEAD_BYTES = 16 * 1024

export async function skillsOf(agent: AgentId): Promise<Skill[]> {
  const found: Skill[] = []
  for (const root of skillFolders(agent)) {
    for (const path of await findSkillFiles(root)) {
      const skill = await readSkill(path).catch(() => null)
      if (skill?.name) found.push(skill)
    }
  }
  return found
}

function skillFolders(agent: AgentId): string[] {
  const inHome = (...names: string[]) => join(homedir(), ...names)
  if (agent === 'claude') return [inHome('.claude', 'skills'), ...claudePluginFolders()]
  if (agent === 'gemini') return [inHome('.gemini', 'skills'), inHome('.gemini', 'antigravity-cli', 'skills')]
  return [inHome(`.${agent}`, 'skills')]
}

function claudePluginFolders(): string[] {
  const { plugins } = record(readJson(join(homedir(), '.claude', 'plugins', 'installed_plugins.json')))
  const installs = Object.values(record(plugins)).flat()
  const paths = installs.map((install) => onlyText(record(install).installPath))
  return paths.flatMap((path) => (path ? [join(path, 'skills')] : []))
}

/** A folder with a skill isn't searched any further, since what lies in it belongs to that skill. */
async function findSkillFiles(root: string): Promise<string[]> {
  const found: string[] = []
  const folders = [{ path: root, depth: 0 }]
  for (let at = 0; at < folders.length && at < MOST_FOLDERS; at++) {
    const { path, depth } = folders[at]!
    if (!(await mayRead(path))) continue
    const entries = await readdir(path, { withFileTypes: true }).catch(() => [])
    if (entries.some((entry) => entry.name === SKILL_FILE && entry.isFile())) {
      found.push(join(path, SKILL_FILE))
    } else if (depth < MOST_DEPTH) {
      const inner = entries.filter(
        (entry) =>
          (entry.isDirectory() || entry.isSymbolicLink()) &&
          !entry.name.startsWith('.') &&
          !NO_SKILLS.has(entry.name),
      )
      folders.push(...inner.map(({ name }) => ({ path: join(path, name), depth: depth + 1 })))
    }
  }
  return found
}

/** macOS asks the user before a program reads one of these folders, and nobody would know why Ombrel wants to. */
const GUARDED = ['Desktop', 'Documents', 'Downloads', 'Library/Mobile Documents', 'Library/CloudStorage']

function isGuarded(path: string): boolean {
  const folders = ['/Volumes', ...GUARDED.map((name) => join(homedir(), name))]
  return folders.some((folder) => path === folder || path.startsWith(folder + sep))
}

const MOST_LINKS = 5

/** Whether a path exists and leads to no guarded folder. Links are followed one by one, since following them all would read it. */
async function mayRead(path: string): Promise<boolean> {
  let target = resolve(path)
  try {
    for (let links = 0; links <= MOST_LINKS; links++) {
      if (isGuarded(target)) return false
      if (!(await lstat(target)).isSymbolicLink()) return true
      target = resolve(dirname(target), await readlink(target))
    }
  } catch {}
  return false
}

async function readSkill(path: string): Promise<Skill> {
  const { field } = readFront(splitFrontmatter(await readTextStart(path, HEAD_BYTES)).front)
  const isSynced = path.split(sep).includes('synced')
  return {
    name: inOneLine(field('name') || basename(dirname(path))),
    description: inOneLine(field('description')),
    addedAt: isSynced ? 0 : (await lstat(path)).birthtimeMs,
  }
}
