import { realpathSync } from 'node:fs'
import { homedir } from 'node:os'
import { relative, resolve, sep } from 'node:path'
import type { Texts } from '../../shared/interface-language.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

const DATA = {
  en: "Ombrel's own data folder can't be a workspace.",
  zh: 'Ombrel 自己的数据文件夹不能当工作区。',
}
const HOME = {
  en: 'Pick a project folder, not your whole home folder.',
  zh: '请选一个项目文件夹，不要选整个个人文件夹。',
}
const ABOVE_HOME = {
  en: 'Pick a folder inside your home folder, not above it.',
  zh: '请选个人文件夹里面的文件夹，不要选它的上级。',
}
const SYSTEM_DATA = {
  en: 'That folder holds system or app data — pick a project folder instead.',
  zh: '那个文件夹里是系统或应用的数据，请选一个项目文件夹。',
}
const SYSTEM = { en: 'Pick a folder inside your home folder.', zh: '请选个人文件夹里面的文件夹。' }
/** Where a Mac keeps Dropbox, OneDrive and Google Drive, and iCloud Drive with the documents of applications in it. */
const SYNCED =
  /^library\/(?:cloudstorage\/[^/]+|mobile documents\/(?:com~apple~clouddocs|[^/]+\/documents))(?:\/|$)/i
const SYSTEM_FOLDERS = ['/System', '/Library', '/private', '/etc', '/usr']

/** Returns why agents may not work in a folder, or null if they may. A link counts as the folder that it leads to. */
export function refuseReason(path: string): string | null {
  const folder = resolve(path)
  const reason = refuse(folder, homedir()) ?? refuse(real(folder), real(homedir()))
  return reason?.[resolveUiLanguage()] ?? null
}

function refuse(folder: string, home: string): Texts | null {
  if (folder === '/' || folder === home) return HOME
  if (home.startsWith(folder + sep)) return ABOVE_HOME
  if (folder.startsWith(home + sep)) {
    const path = relative(home, folder)
    if (SYNCED.test(path)) return null
    const [first = ''] = path.split(sep)
    if (first.toLowerCase() === '.ombrel') return DATA
    return first.toLowerCase() === 'library' || first.startsWith('.') ? SYSTEM_DATA : null
  }
  return SYSTEM_FOLDERS.some((system) => `${folder}/`.startsWith(`${system}/`)) ? SYSTEM : null
}

function real(path: string): string {
  try {
    // On a Mac, this also returns the names with the letter case that the disk has.
    return realpathSync.native(path)
  } catch {
    return path
  }
}
