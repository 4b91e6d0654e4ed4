/*
 * Checks how a picture of a wiki is read as a data URL, and how a file is handed to its
 * application. Files are really written to a fresh home, while opening goes to a mock, so no
 * application starts. The last table gathers the paths, names and types that are refused, with the
 * message for each.
 */
import { symlinkSync, truncateSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { openWikiFile, readWikiAsset } from './page-files.ts'

useFreshHome()
const openPath = vi.fn(async (_: string) => '')
useBareDesktop({ open: { path: openPath } })

test('a picture is found even if the link to it has "%20" for a space', async () => {
  writeData('wiki/work/raw/doc/assets/my plan.JPG', 'picture')
  // Here "%25" is part of the real file name, so the name as given has to be tried too, not just
  // its decoded form "100%.png".
  writeData('wiki/work/raw/doc/assets/100%25.png', 'as named')
  const read = (name: string) => readWikiAsset('work', `raw/doc/assets/${name}`)
  const url = (type: string, text: string) => `data:image/${type};base64,${btoa(text)}`
  expect(await read('my%20plan.JPG')).toBe(url('jpeg', 'picture'))
  expect(await read('100%25.png')).toBe(url('png', 'as named'))
  // Notes of other applications name only the file. Users may also link folders in a circle.
  symlinkSync('..', dataPath('wiki/work/raw/back'))
  // The link above leads from `raw/back` to the wiki's own folder, so a search that followed links
  // would go round in it. The picture is in another folder than the one asked for, and is found by
  // its name.
  writeData('wiki/work/wiki/pictures/tomato.png', 'red')
  expect(await read('tomato.png')).toBe(url('png', 'red'))
  // "%2." is no valid escape, and decoding it would throw a `URIError`. The caller still gets the
  // plain error for a file that isn't there.
  await expect(read('gone%2.png')).rejects.toThrow('ENOENT')
  // Truncating to a larger size extends the file, here to 26 MB, without preparing that much data.
  truncateSync(dataPath('wiki/work/raw/doc/assets/my plan.JPG'), 26 * 1024 * 1024)
  await expect(read('my plan.JPG')).rejects.toThrow('Image too large to display')
})

test('the original file of a page is opened in its application', async () => {
  writeData('wiki/work/raw/doc/assets/plan.pdf', '')
  await openWikiFile('work', 'raw/doc/assets/plan.pdf')
  expect(openPath).toHaveBeenCalledWith(dataPath('wiki/work/raw/doc/assets/plan.pdf'))
  // The opener reports a failure as a text it resolves to, which must become a rejection.
  openPath.mockResolvedValueOnce('No application for it')
  await expect(openWikiFile('work', 'raw/doc/assets/plan.pdf')).rejects.toThrow('No application for it')
})

test.each([
  [readWikiAsset, 'work', '', 'No asset path given'],
  [readWikiAsset, 'work', 'a.svg', 'Only images can be loaded from the wiki'],
  [readWikiAsset, 'work', '../../secret.png', 'Path escapes the wiki directory'],
  [readWikiAsset, 'work', '%2e%2e/%2e%2e/secret.png', 'Path escapes the wiki directory'],
  [readWikiAsset, '..', 'secret.png', 'Invalid wiki name'],
  [openWikiFile, 'work', '', 'No file path given'],
  [openWikiFile, 'work', 'run.command', "This file type can't be opened from Knowledge"],
  [openWikiFile, 'work', '/etc/a.txt', 'Path escapes the wiki directory'],
  [openWikiFile, 'work', 'gone.pdf', "The original file isn't here any more"],
])('%o refuses %j, %j', async (open, wiki, relPath, refusal) => {
  // This file exists just where the paths with ".." lead, so these rows can't pass merely because
  // nothing is there.
  writeData('secret.png', 'secret')
  // The mock is shared with the test above, whose calls would otherwise count here.
  openPath.mockClear()
  await expect(open(wiki, relPath)).rejects.toThrow(refusal)
  expect(openPath).not.toHaveBeenCalled()
})
