// This machine's folders, as the core sees them.

import type { FolderView } from '../server/wire.ts'
import { withKey } from './key.ts'

/** Opens the last folder when the path is empty. */
export function openFolder(path: string): Promise<FolderView> {
  return read(`/files/folder?path=${encodeURIComponent(path)}`, 'GET')
}

export function createFolder(parent: string, name: string): Promise<FolderView> {
  return read(`/files/folder?in=${encodeURIComponent(parent)}&name=${encodeURIComponent(name)}`, 'POST')
}

async function read(address: string, method: string): Promise<FolderView> {
  const answer = await fetch(withKey(address), { method })
  if (!answer.ok) throw new Error(await answer.text())
  return answer.json()
}

export function pathIn(folder: FolderView, name: string): string {
  const separator = folder.path.includes('\\') ? '\\' : '/'
  return folder.path.endsWith(separator) ? folder.path + name : folder.path + separator + name
}
