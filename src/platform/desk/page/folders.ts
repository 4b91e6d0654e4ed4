// Asks the core for the folders of the machine on which it runs.

import type { FolderAnswer, FolderView } from '../wire.ts'
import { withKey } from './key.ts'
import { say } from './words.ts'

/** Reads a folder. An empty path stands for the folder that was opened last. */
export function openFolder(path: string): Promise<FolderView> {
  return read(`/files/folder?path=${encodeURIComponent(path)}`, 'GET')
}

export function createFolder(parent: string, name: string): Promise<FolderView> {
  return read(`/files/folder?in=${encodeURIComponent(parent)}&name=${encodeURIComponent(name)}`, 'POST')
}

async function read(address: string, method: string): Promise<FolderView> {
  const answer = await fetch(withKey(address), { method })
  if (!answer.ok) throw new Error(await answer.text())
  const found: FolderAnswer = await answer.json()
  if ('refusal' in found) throw new Error(say(found.refusal))
  return found
}

export function pathIn(folder: FolderView, name: string): string {
  const separator = folder.path.includes('\\') ? '\\' : '/'
  return folder.path.endsWith(separator) ? folder.path + name : folder.path + separator + name
}
