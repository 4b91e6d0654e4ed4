// Turns errors of the system, such as "EACCES: permission denied, mkdir '/Users/ann/…'", into sentences for the user.

import { type InterfaceLanguage, textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { dataPath } from './data-folder.ts'
import { ErrorForUser } from './error-for-user.ts'

const CHANGING = /^(?:mkdir|write|rename|copyfile|symlink|chmod|f?truncate|unlink|rm|rmdir)$/
const READING = /^(?:open|read|l?stat|scandir|readlink|realpath)$/

/** Returns what a page shows about a failure. An error that was written for the user keeps its message. */
export function reasonForUser(error: unknown, language: InterfaceLanguage): string {
  if (error instanceof ErrorForUser) return error.texts[language]
  const { code = '', syscall = '' } = (error ?? {}) as NodeJS.ErrnoException
  const isChanging = CHANGING.test(syscall)
  if (!isChanging && !READING.test(syscall)) return errMsg(error)
  if (code === 'ENOENT') {
    return textIn(language, { en: "That file isn't there any more.", zh: '这个文件已经不在了。' })
  }
  if (isChanging || isRefusedWrite(error)) return whyNotSaved(error, language)
  return code === 'EACCES' || code === 'EPERM'
    ? textIn(language, {
        en: "Ombrel isn't allowed to open that file — check its permissions, then try again.",
        zh: 'Ombrel 没有权限打开这个文件——请检查文件的权限，然后再试。',
      })
    : textIn(language, { en: "That file can't be opened — try again.", zh: '没能打开这个文件——请再试一次。' })
}

/** Returns whether a disk is full or can't be written to. Reading never fails with these errors. */
export function isRefusedWrite(error: unknown): boolean {
  const { code = '', syscall } = (error ?? {}) as NodeJS.ErrnoException
  return syscall !== undefined && ['ENOSPC', 'EDQUOT', 'EROFS'].includes(code)
}

/** Returns an error that tells the user why a file was not written, and logs what the system said. */
export function notSaved(path: string, error: unknown): Error {
  console.warn(`[files] ${path} can't be written:`, error)
  return new ErrorForUser({ en: whyNotSaved(error, 'en'), zh: whyNotSaved(error, 'zh') }, { cause: error })
}

const NOT_SAVED = {
  en: {
    delete: "Couldn't delete that",
    save: "Couldn't save that",
    full: ' — the disk is full. Free some space, then try again.',
    dataFolder: 'its data folder',
    thatFolder: 'that folder',
    refused: (folder: string) =>
      ` — Ombrel isn't allowed to write to ${folder}. Check its permissions, then try again.`,
    broken: " — Ombrel's data folder can't be written to. Quit and reopen Ombrel, then try again.",
  },
  zh: {
    delete: '没能删除',
    save: '没能保存',
    full: '——磁盘满了。请先清理出一些空间，然后再试。',
    dataFolder: '自己的数据文件夹',
    thatFolder: '那个文件夹',
    refused: (folder: string) => `——Ombrel 没有权限写入${folder}。请检查文件夹的权限，然后再试。`,
    broken: '——Ombrel 的数据文件夹无法写入。请退出并重新打开 Ombrel，然后再试。',
  },
}

function whyNotSaved(error: unknown, language: InterfaceLanguage): string {
  const { code = '', path = '', syscall = '' } = error as NodeJS.ErrnoException
  const texts = NOT_SAVED[language]
  const failure = /^(?:unlink|rm|rmdir)$/.test(syscall) ? texts.delete : texts.save
  switch (code) {
    case 'ENOSPC':
    case 'EDQUOT':
      return failure + texts.full
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return (
        failure + texts.refused(!path || path.startsWith(dataPath()) ? texts.dataFolder : texts.thatFolder)
      )
    default:
      return failure + texts.broken
  }
}
