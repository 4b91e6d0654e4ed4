import { appendFileSync, existsSync, readFileSync } from 'node:fs'

/**
 * Adds a line at the end of a page; false when there is no such page. In one go, so that of two lines at the same time
 * neither is lost.
 */
export function appendLine(path: string, line: string): boolean {
  if (!existsSync(path)) return false
  const isLineOpen = !readFileSync(path, 'utf8').endsWith('\n')
  appendFileSync(path, `${isLineOpen ? '\n' : ''}${line}\n`)
  return true
}
