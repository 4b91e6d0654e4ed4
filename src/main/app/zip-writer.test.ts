/*
 * Writes archives with createZip into a fresh data folder and has the command unzip read them, so
 * that an independent program judges the format. unzip must be installed, and execFileSync throws
 * if it reports an error. The caller opens the file, adds the entries one after another, finishes
 * the archive and then closes the file.
 */
import { execFileSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { createZip } from './zip-writer.ts'

useFreshHome()

const unzip = (...args: string[]) => execFileSync('unzip', args, { encoding: 'utf8' })
/**
 * Months count from 0, so this is 3 February, listed below as 20260203.040506. The mode 0o640
 * appears there as -rw-r-----.
 */
const entry = (name: string) => ({ name, modified: new Date(2026, 1, 3, 4, 5, 6), mode: 0o640 })
function* texts(...all: string[]) {
  for (const text of all) yield Buffer.from(text)
}

test.each([
  ['small', undefined],
  // With this limit, all entries are written in the format for archives of more than 4 GB.
  ['large', 20],
])('unzip can read an archive in the format for %s archives', async (_, largest) => {
  mkdirSync(dataPath())
  const path = dataPath('a.zip')
  const file = await open(path, 'w')
  const zip = createZip(file, { largest })
  await zip.addFolder(entry('中/'))
  await zip.addFile(entry('中/empty'), 0, texts())
  // The given size needn't be right: 1000 here for 10 bytes, and 5 below for 5000.
  await zip.addFile(entry('中/é.txt'), 1000, texts('half ', 'whole'))
  // The content that fails is longer than all that follows, and still leaves no trace.
  const failing = function* () {
    // Random bytes hardly shrink when compressed, so a leftover would be large.
    yield randomBytes(3_000_000)
    throw new Error('gone')
  }
  await expect(zip.addFile(entry('fails'), 1, failing())).rejects.toThrow('gone')
  await zip.addFile(entry('last'), 5, texts('x'.repeat(5000)))
  await zip.finish()
  await file.close()

  expect(unzip('-t', path)).toContain('No errors detected')
  expect(unzip('-Z1', path).trim().split('\n')).toEqual(['中/', '中/empty', '中/é.txt', 'last'])
  expect(unzip('-p', path, '*.txt')).toBe('half whole')
  expect(unzip('-p', path, 'last')).toBe('x'.repeat(5000))
  expect(unzip('-Z', '-l', '-T', path, 'last')).toMatch(/^-rw-r----- .* 20260203\.040506 last$/m)
})

test('an archive can have more files than the original format could count', async () => {
  mkdirSync(dataPath())
  const file = await open(dataPath('a.zip'), 'w')
  const zip = createZip(file)
  // The original format counts entries in 16 bits, up to 65,535.
  for (let number = 0; number < 66_000; number++) await zip.addFolder(entry(`${number}/`))
  await zip.finish()
  await file.close()
  expect(unzip('-Zh', dataPath('a.zip'))).toContain('number of entries: 66000')
})
