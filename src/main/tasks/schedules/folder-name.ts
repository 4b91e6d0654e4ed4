import { excerpt, inOneLine } from '../../../shared/text.ts'

const LONGEST = 60

/**
 * Makes the name of a folder of a title. Empty when no character of the title can be used. `suffix` is never cut off.
 */
export function taskFolderName(title: string, suffix = ''): string {
  const name = inOneLine(title.normalize('NFC').replace(/[/\\:\u0000-\u001f]/g, ' ')).replace(/^[. ]+/, '')
  return excerpt(name, 0, LONGEST - suffix.length).trim() + suffix
}
