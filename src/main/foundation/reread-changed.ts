import { statSync } from 'node:fs'

/**
 * Wraps `read` for a file that is asked for more often than it changes: the file is read again only when it has
 * changed, or when the path is another one. Returns null while there is no such file. All callers share the result, so
 * they must not change it.
 */
export function rereadChanged<Content>(read: (path: string) => Content): (path: string) => Content | null {
  let last: { version: string; content: Content } | null = null
  return (path) => {
    const file = statSync(path, { throwIfNoEntry: false })
    if (!file) return null
    const version = `${path} ${file.ino} ${file.size} ${file.mtimeMs}`
    if (last?.version !== version) last = { version, content: read(path) }
    return last.content
  }
}
