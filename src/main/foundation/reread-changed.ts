import { statSync } from 'node:fs'

/**
 * For a file that is asked for more often than it changes: reads it again only when it has changed, or is another one
 * than the last time. What was read belongs to all callers; null while there is no such file.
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
