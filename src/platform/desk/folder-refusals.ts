// The errors of the file dialog when a folder can't be opened or made. Each says what is wrong and what the user can do.

import { basename } from 'node:path'

export function openingRefusal(error: unknown, path: string): Error {
  const name = `“${basename(path) || path}”`
  switch ((error as NodeJS.ErrnoException).code) {
    case 'ENOENT':
      return new Error(`There is no folder “${path}” — check how it is written.`)
    case 'ENOTDIR':
      return new Error(`${name} is a file — open the folder that it lies in.`)
    case 'EACCES':
    case 'EPERM':
      return new Error(
        `Ombrel isn't allowed to open ${name} — check its permissions, or choose another folder.`,
      )
    default:
      return new Error(`${name} can't be opened — choose another folder.`)
  }
}

export function creatingRefusal(error: unknown, path: string): Error {
  const name = `“${basename(path)}”`
  switch ((error as NodeJS.ErrnoException).code) {
    case 'EEXIST':
      return new Error(`${name} is here already — choose another name.`)
    case 'EACCES':
    case 'EPERM':
      return new Error("Ombrel isn't allowed to make a folder here — choose another place.")
    default:
      return new Error(`${name} can't be made here — choose another name or place.`)
  }
}
