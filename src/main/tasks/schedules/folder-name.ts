import { excerpt, inOneLine } from '../../../shared/text.ts'

const LONGEST = 60

/** A folder's name made of a title; empty when the title has nothing for one. A `suffix` always fits in. */
export function taskFolderName(title: string, suffix = ''): string {
  const name = inOneLine(title.normalize('NFC').replace(/[/\\:\u0000-\u001f]/g, ' ')).replace(/^[. ]+/, '')
  return excerpt(name, 0, LONGEST - suffix.length).trim() + suffix
}
