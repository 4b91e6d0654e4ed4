import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join, relative } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { list, record } from '../../shared/untrusted.ts'
import { dataPath } from '../foundation/data-folder.ts'

/** Skills that Google Workspace has replaced. */
const RETIRED_SKILLS = ['gmail', 'google-calendar', 'google-docs', 'google-drive', 'google-sheets']
/** Files that running a skill leaves in its folder. */
const LEFTOVERS = /__pycache__|\.venv|\.pyc$/

/**
 * Replaces the installed skills with those of this build, and keeps the user's own. Returns whether the list of skills
 * or one of their versions has changed.
 */
export function syncSkillsCatalog(): boolean {
  const bundled = join(desktop.application.resourcesFolder, 'skills')
  const installed = dataPath('skills')
  if (!existsSync(bundled)) return false

  const before = skillVersions(installed)
  mkdirSync(installed, { recursive: true })
  cpSync(bundled, installed, {
    recursive: true,
    verbatimSymlinks: true,
    filter: (path) => !LEFTOVERS.test(relative(bundled, path)),
  })
  removeRetiredSkills(installed)
  warnOfGoogleCredentials(installed)

  const after = skillVersions(installed)
  const isSame = before.size === after.size && [...after].every(([id, version]) => before.get(id) === version)
  if (!isSame) console.log(`[backend] skills catalog changed: ${[...after.keys()].join(', ')}`)
  return !isSame
}

function removeRetiredSkills(folder: string): void {
  for (const id of RETIRED_SKILLS.filter((skill) => existsSync(join(folder, skill)))) {
    rmSync(join(folder, id), { recursive: true })
    console.log(`[backend] removed retired skill ${id}`)
  }
}

function warnOfGoogleCredentials(folder: string): void {
  for (const { name, manifest } of manifests(folder)) {
    if (list(manifest.auth_required).some((needed) => record(needed).provider === 'google')) {
      console.warn(
        `[backend] skill ${name} still declares a 'google' vault credential — it will fail; remove or update it`,
      )
    }
  }
}

function skillVersions(folder: string): Map<string, string> {
  const versions = manifests(folder).flatMap(({ manifest: { id, version } }): [string, string][] =>
    typeof id === 'string' ? [[id, String(version ?? '')]] : [],
  )
  return new Map(versions)
}

/** Returns the manifests of the skills in a folder. What has no readable manifest isn't a skill. */
function manifests(folder: string): { name: string; manifest: Record<string, unknown> }[] {
  if (!existsSync(folder)) return []
  return readdirSync(folder).flatMap((name) => {
    try {
      return [
        { name, manifest: record(JSON.parse(readFileSync(join(folder, name, 'manifest.json'), 'utf8'))) },
      ]
    } catch {
      return []
    }
  })
}
