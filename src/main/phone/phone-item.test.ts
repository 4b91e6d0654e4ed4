import { expect, test, vi } from 'vitest'
import { clipPageText, clipTitle } from './import-clip.ts'
import { localizeSession } from './import-meeting.ts'
import { applyMeta, filesToFetch, logId, mailboxItem, type PhoneItem } from './phone-item.ts'
import { notesWithPhotos, phonePhotos } from './phone-photos.ts'

const entry = { id: '2026-10-02/10-00-00_phone-test', enc: true, uploaded_at: '2026-10-02T11:00:00Z' }

test('only known files are downloaded, the record first and the recording last', () => {
  const names = 'audio.m4a evil.sh photo-2.jpg photos.json session.json photo-1.jpg photo-31.jpg'
  const files = names.split(' ')
  expect(filesToFetch({ kind: 'meetings', files }).join(' ')).toBe(
    'session.json photos.json photo-1.jpg photo-2.jpg audio.m4a',
  )
  expect(
    filesToFetch({ kind: 'clips', files: ['content.md', 'image-2.jpg', 'audio.m4a', 'clip.json'] }),
  ).toEqual(['clip.json', 'content.md', 'image-2.jpg'])
})

test.each([
  '../../x',
  '2026-10-02/10-00-00_../x',
  '2026-10-02/10-00-00_Plan',
  `${entry.id}/x`,
  `${entry.id}\n`,
  '',
])('an item with the id %j is refused', (id) => expect(mailboxItem({ ...entry, id }, 'meetings')).toBeNull())

test('the texts in a description are shortened to one line, and only web addresses are accepted', () => {
  const item = mailboxItem({ ...entry, files: [{ name: 'clip.json' }, 7] }, 'clips')!
  const described = (meta: object) => applyMeta(item, JSON.stringify({ files: ['clip.json'], ...meta }))
  expect(
    described({
      title: ' Why\u0007\n\u2028it\twaits ',
      captured_at: '2026-10-03T08:00',
      url: 'https://a.b/c',
    }),
  ).toMatchObject({
    title: 'Why it waits',
    day: '2026-10-03',
    url: 'https://a.b/c',
  })
  expect(described({ title: 7, source: 'x'.repeat(500), url: 'javascript:alert(1)' })).toMatchObject({
    title: '',
    day: '2026-10-02',
    source: 'x'.repeat(80),
    url: '',
  })
  expect(logId(item.id)).toBe('2026-10-02/10-00-00')
})

test.each([
  ['2026-10-02T23:30:00Z', '2026-10-03'],
  ['2026-10-02', '2026-10-02'],
])('a clip of %s has the day %s in Tokyo', (captured, day) => {
  vi.stubEnv('TZ', 'Asia/Tokyo')
  const item = mailboxItem(entry, 'clips')!
  expect(applyMeta(item, JSON.stringify({ files: [], captured_at: captured })).day).toBe(day)
  vi.unstubAllEnvs()
})

test('photos are added to the notes once, in the order of the phone’s list', () => {
  const listed = [
    'photo-2.jpg',
    'photo-1.jpg',
    'photo-2.jpg',
    '../session.json',
    'photo-31.jpg',
    'photo-02.jpg',
  ]
  const photos = phonePhotos(JSON.stringify([...listed.map((file) => ({ file })), 'photo-3.jpg']))
  const notes = notesWithPhotos('Two tiers, not three\n\n', photos)
  expect(notes).toBe(
    'Two tiers, not three\n\n![image](images/note-phone-2.jpg)\n\n![image](images/note-phone-1.jpg)\n',
  )
  expect(notesWithPhotos(notes, photos)).toBe(notes)
  expect([phonePhotos('{"file":"photo-1.jpg"}'), phonePhotos('none')]).toEqual([[], []])
})

test.each([
  ['hobbies', 'hobbies'],
  ['../../../etc', 'work'],
  ['Work', 'work'],
  ['a'.repeat(50), 'work'],
  [undefined, 'work'],
])('a meeting for the wiki %j is stored in %j', (wiki, kept) => {
  const session = JSON.parse(
    localizeSession(JSON.stringify({ wiki, status: 'recording', mode: 'native', own: 1 }), '/here')!,
  )
  expect(session).toEqual({ wiki: kept, status: 'closed', own: 1, folder: '/here', mode: 'ios' })
})

test('the page of a clip begins with its title and where it comes from', () => {
  const clip = {
    title: 'Why ASR drops words',
    source: 'WeChat',
    url: 'https://a.b/c',
    day: '2026-10-03',
  } as PhoneItem
  const page = [
    '# Why ASR drops words',
    'Source: https://a.b/c',
    '_Shared to Ombrel from WeChat on 2026-10-03._',
    'It drops them.',
  ].join('\n\n')
  expect(clipPageText(clip, ' It drops them.\n')).toBe(page)
  expect(clipPageText(clip, '# Why ASR drops words\nSource: https://a.b/c\n\nIt drops them.')).toBe(
    page.replace(/(Source.*)\n\n(_.*_)\n\n/, '$2\n\n$1\n\n'),
  )
  const bare = { ...clip, source: '', url: '' }
  expect(clipPageText(bare, '')).toBe(
    '# Why ASR drops words\n\n_Shared to Ombrel from your iPhone on 2026-10-03._',
  )
  expect(clipTitle({ title: '' }, 'x\n# Own \n')).toBe('Own')
  expect(clipTitle({ title: '' }, 'x')).toBe('Saved from iPhone')
})
