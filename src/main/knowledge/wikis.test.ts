/*
 * Checks how wikis are named, created and listed, which one receives captures, and which paths are
 * refused. Names and titles are compared after they were simplified, since different input can
 * lead to the same folder. Some tests put folders and files on disk themselves, to get states that
 * `createWiki` would not produce.
 */
import { existsSync, mkdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { changeSettings } from '../foundation/settings.ts'
import { captureWiki, createWiki, listWikiNames, resolveWikiPath, slugify } from './wikis.ts'

useFreshHome()

test('a new wiki gets a simplified name and its folders', async () => {
  expect(await listWikiNames()).toEqual([])
  expect(await createWiki('  Team Notes!! ')).toBe('team-notes')
  // Full-width letters become plain ones. The cut after 24 characters falls just behind "name-",
  // and the hyphen left at the end is removed.
  expect(await createWiki('ＡＢＣ 研究 -- a very long name indeed')).toBe('abc-研究-a-very-long-name')
  expect(existsSync(dataPath('wiki', 'team-notes', 'raw', 'doc'))).toBe(true)
  await expect(createWiki('team notes')).rejects.toThrow('A wiki named "team-notes" already exists')
  await expect(createWiki('SHARED')).rejects.toThrow('"shared" is where pages shared with you live')
  await expect(createWiki('!!!')).rejects.toThrow('Wiki name cannot be empty')
  // Neither a hidden folder nor a file beside the wikis may be listed as one.
  mkdirSync(dataPath('wiki', '.cache'))
  writeData('wiki/file.md', '')
  expect(await listWikiNames()).toEqual(['abc-研究-a-very-long-name', 'team-notes'])
})

test('no two wikis look the same to the user', async () => {
  // "work" is shown as 「工作」 in Chinese, and "default" as "General".
  expect(await createWiki('工作')).toBe('work')
  expect(await createWiki('General')).toBe('default')
  await expect(createWiki('通用')).rejects.toThrow('A wiki named "General" already exists')
})

test('captures never go to a wiki that is gone or lies elsewhere', () => {
  mkdirSync(dataPath('wiki', 'work'), { recursive: true })
  // This folder has to exist, so that "../memory" is refused for its name and not because nothing
  // is there.
  mkdirSync(dataPath('memory'))
  const chosen = (knowledgeWiki: string) => {
    changeSettings({ knowledgeWiki })
    return captureWiki()
  }
  expect(chosen(' work ')).toBe('work')
  expect(['gone', '', '..', '../memory', 'work/../../memory'].map(chosen)).toEqual(Array(5).fill('default'))
})

// A backslash doesn't separate folders on every platform, so `resolve` alone could miss the ".."
// in the third path.
test.each([
  ['work', 'a.txt', 'Only .md pages'],
  ['work', '../x.md', 'Path escapes'],
  ['work', 'raw\\..\\x.md', 'Path escapes'],
  ['work', '/etc/x.md', 'Path escapes'],
  ['work', 'a\0.md', 'Path escapes'],
  ['..', 'x.md', 'Invalid wiki name'],
  ['', 'x.md', 'Invalid wiki name'],
  ['a/b', 'x.md', 'Invalid wiki name'],
])('the wiki %j refuses the path %j', (wiki, relPath, refusal) => {
  expect(() => resolveWikiPath(wiki, relPath)).toThrow(refusal)
})

test('a title is turned into a file name', () => {
  expect(slugify('Q3 — Plan: v 2!')).toBe('q3-plan-v-2')
  // The cut at 60 characters leaves 59 letters and a hyphen, which is dropped as well.
  expect(slugify(`${'a'.repeat(59)} b`)).toBe('a'.repeat(59))
  expect(slugify('…!')).toMatch(/^doc-\d+$/)
  // Marks on letters stay, since they are vowels in some scripts. Signs stay because "C" and "C++" are different
  // things.
  expect(['राम', 'रीमा', 'C', 'C++', 'C# 12', 'a+b #3', '☎️ Call ❤️'].map(slugify)).toEqual([
    ...['राम', 'रीमा', 'c', 'c-plus-plus', 'c-sharp-12', 'a-b-3', 'call'],
  ])
})
