import { readFileSync } from 'node:fs'

/** Without the mark that some editors put in front: it belongs to no word, and no JSON begins with it. */
export function readTextFile(path: string): string {
  return readFileSync(path, 'utf8').replace(/^\ufeff/, '')
}
