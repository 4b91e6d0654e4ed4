// The errors of the file dialog when a folder can't be opened or made. Each says what is wrong and what the user can do.

import { basename } from 'node:path'
import type { Texts } from '../../shared/interface-language.ts'

/** The page shows the text in its language. */
export class FolderRefusal extends Error {
  readonly texts: Texts

  constructor(texts: Texts) {
    super(texts.en)
    this.texts = texts
  }
}

export function openingRefusal(error: unknown, path: string): FolderRefusal {
  const name = basename(path) || path
  switch ((error as NodeJS.ErrnoException).code) {
    case 'ENOENT':
    case 'ENOTDIR':
      return new FolderRefusal({
        en: `There is no folder “${path}” — check how it is written.`,
        zh: `没有「${path}」这个文件夹，请检查写法。`,
      })
    case 'EACCES':
    case 'EPERM':
      return new FolderRefusal({
        en: `Ombrel isn't allowed to open “${name}” — check its permissions, or choose another folder.`,
        zh: `Ombrel 没有权限打开「${name}」，请检查它的权限，或换一个文件夹。`,
      })
    default:
      return new FolderRefusal({
        en: `“${name}” can't be opened — choose another folder.`,
        zh: `打不开「${name}」，请换一个文件夹。`,
      })
  }
}

export function creatingRefusal(error: unknown, path: string): FolderRefusal {
  const name = basename(path)
  switch ((error as NodeJS.ErrnoException).code) {
    case 'EEXIST':
      return new FolderRefusal({
        en: `“${name}” is here already — choose another name.`,
        zh: `这里已经有「${name}」了，请换一个名称。`,
      })
    case 'EACCES':
    case 'EPERM':
      return new FolderRefusal({
        en: "Ombrel isn't allowed to make a folder here — choose another place.",
        zh: 'Ombrel 没有权限在这里新建文件夹，请换一个位置。',
      })
    default:
      return new FolderRefusal({
        en: `“${name}” can't be made here — choose another name or place.`,
        zh: `没能在这里新建「${name}」，请换一个名称或位置。`,
      })
  }
}
