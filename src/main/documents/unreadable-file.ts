// Tells the user why a file can't be read, and what they can do.

import { stat } from 'node:fs/promises'
import { basename, isAbsolute } from 'node:path'
import { isTextDoc } from '../../shared/documents.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import type { Flaw } from './formats/zip-entries.ts'

/** Larger files could fill the memory. */
const FILE_MAX_BYTES = 256 * 2 ** 20

/**
 * Throws a sentence for the user if the path isn't that of a file that can be read. Such paths come from a window, and
 * could lead to a folder or to a device whose content never ends.
 */
export async function assertReadable(path: string): Promise<void> {
  if (!path || !isAbsolute(path)) throw new Error('No file path given.')
  const file = await stat(path)
  const name = basename(path)
  if (file.isDirectory()) {
    throw new ErrorForUser({
      en: `“${name}” is a folder — add the documents in it.`,
      zh: `「${name}」是文件夹——请添加里面的文档。`,
    })
  }
  if (!file.isFile()) {
    throw new ErrorForUser({ en: `“${name}” is not a document.`, zh: `「${name}」不是文档。` })
  }
  if (file.size > FILE_MAX_BYTES && !isTextDoc(path)) {
    throw new ErrorForUser({
      en: `Couldn't read “${name}”: ${FLAWS['too-large'].en}`,
      zh: `读不出「${name}」：${FLAWS['too-large'].zh}`,
    })
  }
}

const FLAWS: Record<Flaw, Texts> = {
  'too-large': {
    en: 'this file is too large to read — try a smaller export, or a PDF of it',
    zh: '文件太大了——换个小一点的导出文件，或它的 PDF 试试',
  },
  'something-else': {
    en: 'it is damaged, or something other than its name says',
    zh: '文件已损坏，或者内容和文件名不符',
  },
  damaged: { en: 'a part of it is damaged', zh: '文件有一部分损坏了' },
  protected: { en: 'it is protected by a password', zh: '文件有密码保护' },
  'protected-or-old': {
    en: 'it is protected by a password or in an older format',
    zh: '文件有密码保护，或者格式太旧',
  },
}

/** What is wrong with a PDF, by the name of the error. */
const PDF_FLAWS: Record<string, Flaw | undefined> = {
  PasswordException: 'protected',
  InvalidPDFException: 'something-else',
}

/** What is wrong with other files is only told in English. */
const reasonOf = (message: string): Texts =>
  Object.hasOwn(FLAWS, message)
    ? FLAWS[message as Flaw]
    : { en: message.replace(/\.$/, ''), zh: '里面的内容没法识别' }

/** Returns the error for the user when reading a file has failed. */
export function unreadable(what: string, path: string, error: unknown): Error {
  const flaw = PDF_FLAWS[(error as Error).name] ?? errMsg(error)
  const { en, zh } = reasonOf(flaw)
  const name = basename(path)
  const isTooLarge = flaw === 'too-large'
  const texts = {
    en: `Couldn't read this ${what}: ${en}${isTooLarge ? '' : ` — open “${name}” and save it as a new PDF.`}`,
    zh: `读不出「${name}」：${zh}${isTooLarge ? '' : '——请打开它，另存为新的 PDF 再添加。'}`,
  }
  return new ErrorForUser(texts, { cause: error })
}
