/*
 * Stores a list of pages and reads it back, then damages the stored text in three ways and expects
 * an empty list each time.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { type ReadPage, readStoredList, storeList } from './stored-list.ts'

useFreshHome()

test('the list of pages is stored whole, and read only when nothing has changed it', async () => {
  expect(readStoredList()).toEqual([])
  const place = { wiki: 'work', section: 'wiki', relPath: 'wiki/a.md' }
  const page: ReadPage = {
    changed: 5.25,
    size: 9,
    inode: 7,
    meta: { ...place, title: 'Größe 会议', mtime: 5 },
  }
  await storeList([page, { ...page, inode: 8 }])
  expect(readStoredList()).toEqual([page, { ...page, inode: 8 }])

  const whole = readData('index/pages')
  // The cut end and the changed letter no longer fit the checksum, and the empty text has none to
  // compare.
  for (const damaged of [whole.slice(0, -20), whole.replace('Größe', 'Große'), '']) {
    writeData('index/pages', damaged)
    expect(readStoredList()).toEqual([])
  }
})
