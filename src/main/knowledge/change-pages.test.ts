/*
 * Simulates another writer by letting the change of the second page overwrite the first, after
 * that one's text was already read.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { changePages } from './change-pages.ts'

useFreshHome()

test('a text that is written to a page while several pages are being changed is not lost', async () => {
  writeData('wiki/work/wiki/a.md', 'old')
  writeData('wiki/work/wiki/b.md', 'other')
  const typeMeanwhile = (text: string) => {
    if (readData('wiki/work/wiki/a.md') === 'old') writeData('wiki/work/wiki/a.md', 'typed')
    return text
  }
  const pages = [(text: string) => `${text}!`, typeMeanwhile].map((change, at) => ({
    wiki: 'work',
    relPath: `wiki/${'ab'[at]}.md`,
    change,
  }))
  // The first round prepares "old!" from a text that is outdated by then, so a second round starts
  // from "typed". Page b comes back unchanged and isn't counted.
  expect(await changePages(pages)).toBe(1)
  expect(readData('wiki/work/wiki/a.md')).toBe('typed!')
})
