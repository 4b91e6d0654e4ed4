// What the user has recorded or saved neither vanishes nor reaches somebody else, whatever happens to the folders.

import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { beforeEach, expect, test, vi } from 'vitest'
import { localDateStamp } from '../../shared/text.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openSpace } from '../../testing/open-space.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import {
  activeSpace,
  adoptLocalSpace,
  openUserSpace,
  signedOutSpace,
  spaceAfterDeletion,
} from '../account/account-space.ts'
import { takeAccountSwitchNotice } from '../account/switch-notice.ts'
import { noteEmail, whoseWork } from '../account/whose-work.ts'
import { persistAttachments } from '../chat/attachments.ts'
import { conversation } from '../chat/conversation.ts'
import { appendHistoryEntry, updateHistoryEntry } from '../dictation/dictation-history.ts'
import { changeFilesAtomic } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { listMeetings } from '../meetings/meeting-store.ts'
import { actionPickSince } from '../tasks/action-items.ts'
import { handOverSharedData } from './hand-over-shared-data.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
beforeEach(() => {
  // `console.error` stays audible, so unexpected errors still show in the test output.
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})

const PAGE = 'wiki/work/raw/doc/plan.md'
/**
 * The file name has a space, which the page writes as `%20`. Moving the picture therefore also
 * tests that the link is decoded and encoded again.
 */
const PICTURE = 'wiki/work/raw/doc/assets/the plan.png'
const TODAY = `wiki/default/raw/journal/${localDateStamp()}.md`
const meetings = async () => (await listMeetings()).map(({ title }) => title)

/** What the user makes in one sitting. */
function work(title: string): void {
  storeMeeting(`2026-09-16/10-00-00_${title}`, { title })
  writeData(PAGE, `${title} ![](assets/the%20plan.png)`)
  writeData(PICTURE, title)
  // The entry has a second, indented line that is the same in every call. Merging two days line by
  // line, without duplicates, would lose one of the signatures.
  writeData(TODAY, `# Today\n\n- ${title}\n  Best regards, Kim\n`)
  writeData('HEARTBEAT.md', title)
  // The length of the title serves as the time: 6 for "before" and 5 for "after".
  writeData('bot/conversation.json', { messages: [{ role: 'user', content: title, ts: title.length }] })
  writeData('bot/persona.json', { name: title })
}

test('what is made after a log-out waits for the account that has logged out, and nobody else gets it', async () => {
  openSpace('kim')
  noteEmail('kim', 'kim@a.example')
  work('before')
  // `signedOutSpace()` is worked out while kim's space is still open, so what follows is kept for
  // kim.
  openSpace(signedOutSpace())
  expect([await meetings(), whoseWork()]).toEqual([[], { who: 'last', email: 'kim@a.example' }])
  work('after')

  // A different account logs in while kim's signed-out work is waiting. It must find neither the
  // meetings nor the page.
  openSpace('lee')
  expect([await meetings(), existsSync(dataPath(PAGE))]).toEqual([[], false])
  openSpace(signedOutSpace())
  // The address is empty because `noteEmail` was called for kim only; kim's address must not
  // appear after lee has logged out.
  expect([await meetings(), whoseWork()]).toEqual([[], { who: 'last', email: '' }])

  openSpace('kim')
  // Sorted, because the test is about which meetings are there and not about their order.
  expect((await meetings()).sort()).toEqual(['after', 'before'])
  const folder = 'wiki/work/raw/doc'
  // Both sittings wrote the same paths. What kim had first keeps its names, the later page and
  // picture get `-2`, and the link in the later page is changed to `the%20plan-2.png`, so each
  // page still shows its own picture.
  expect([PAGE, PICTURE, `${folder}/plan-2.md`, `${folder}/assets/the plan-2.png`].map(readData)).toEqual([
    'before ![](assets/the%20plan.png)',
    'before',
    'after ![](assets/the%20plan-2.png)',
    'after',
  ])
  // The two journals become one page: the heading stands there once, and each entry keeps its own
  // signature although the two lines are equal.
  expect(readData(TODAY)).toBe('# Today\n\n- before\n  Best regards, Kim\n- after\n  Best regards, Kim\n')
  // The rows keep the order in which they were made, although "before" has the greater time, 6
  // against 5. Sorting by `ts` would turn them round.
  expect((await conversation()).rows.map(({ content }) => content)).toEqual(['before', 'after'])
  // A persona can't be merged, so the one that the account already had stays.
  expect(readData('bot/persona.json')).toBe('{"name":"before"}')
  // The same holds for `HEARTBEAT.md`: no second Markdown file may turn up beside it in kim's
  // folder.
  expect(readdirSync(dataPath('users', 'kim')).filter((name) => name.endsWith('.md'))).toEqual([
    'HEARTBEAT.md',
  ])
  // `kim+signed-out` is gone because its content went back to kim. `lee+signed-out` remains, as
  // lee hasn't logged in again.
  expect(readdirSync(dataPath('users')).sort()).toEqual(['.active', 'kim', 'lee', 'lee+signed-out'])
})

// A row may work at once or return a promise, since the test awaits the result either way. Rows
// with several checks return them as one array, in the order of the expected one.
test.each<[what: string, happens: () => unknown, expected: unknown]>([
  [
    'a copied home folder whose links have become folders goes to no new account',
    async () => {
      openSpace('kim')
      work('mine')
      for (const entry of ['wiki', 'data', 'bot']) {
        // Without `recursive`, this removes just the link and leaves kim's folder alone. The copy
        // then puts a real folder in its place, as a tool that follows links would.
        rmSync(dataPath(entry))
        cpSync(dataPath('users', 'kim', entry), dataPath(entry), { recursive: true })
      }
      // With `.active` gone as well, nothing records that these folders are kim's. Adoption by lee
      // must still be refused.
      rmSync(dataPath('users', '.active'))
      openUserSpace()
      const isAdopted = adoptLocalSpace('lee')
      openSpace('lee')
      const ofLee = await meetings()
      openSpace('kim')
      return [isAdopted, ofLee, await meetings()]
    },
    [false, [], ['mine']],
  ],
  [
    'after an account was deleted, nobody sees data whose owner is not known, and nobody gets what is made then',
    async () => {
      // Data in the space `local` belongs to no known account. It must stay hidden after kim's
      // deletion, which opens `kim+deleted` instead.
      openSpace('local')
      work('unknown')
      openSpace('kim')
      openSpace(spaceAfterDeletion())
      const found = [await meetings(), whoseWork()]
      work('after')
      // Logging out from `kim+deleted` keeps showing what was made there, hence `['after']`.
      // Neither lee nor the space after lee's deletion may see it.
      openSpace(signedOutSpace())
      const kept = await meetings()
      openSpace('lee')
      const ofLee = await meetings()
      openSpace(spaceAfterDeletion())
      return [...found, kept, ofLee, await meetings()]
    },
    [[], { who: 'nobody', space: 'kim+deleted' }, ['after'], [], []],
  ],
  [
    'a copy without hidden files still opens the same data',
    () => {
      openSpace('kim')
      // Only the hidden file goes; the links at the top stay as they were.
      rmSync(dataPath('users', '.active'))
      openUserSpace()
      return activeSpace()
    },
    'kim',
  ],
  [
    'what fits comes back after a log-out, though other data is on a missing disk, and the rest follows',
    async () => {
      openSpace('kim')
      const [space, disk] = [dataPath('users', 'kim', 'bot'), `${homedir()}/disk`]
      renameSync(space, disk)
      // The account's `bot` folder now lies on another disk behind a link. Renaming that disk
      // further down leaves the link pointing nowhere, while `wiki` and `data` remain within
      // reach.
      symlinkSync(disk, space)
      openSpace(signedOutSpace())
      work('after')
      renameSync(disk, `${disk}-away`)
      openSpace('kim')
      // The meeting comes back at once, and the notice names the disk that holds up the rest.
      const [found, notice] = [await meetings(), takeAccountSwitchNotice()]
      renameSync(`${disk}-away`, disk)
      // The disk returns with a conversation cut off in the middle. The waiting messages must
      // still arrive, and `kim+signed-out` may disappear only after that.
      writeFileSync(`${disk}/conversation.json`, '{"mess')
      openUserSpace()
      const chat = (await conversation()).rows.map(({ content }) => content)
      return [found, notice?.includes(disk), chat, existsSync(dataPath('users', 'kim+signed-out'))]
    },
    [['after'], true, ['after'], false],
  ],
  [
    'when a folder has taken the place of the data, the user is told where the earlier data is',
    () => {
      openSpace('kim')
      writeData('wiki/work/raw/doc/mine.md', 'mine')
      // This removes the link alone; the next write creates a real folder `wiki` in its place,
      // while `mine.md` stays behind in kim's space.
      rmSync(dataPath('wiki'))
      writeData('wiki/work/raw/doc/other.md', 'other')
      openUserSpace()
      // The path is taken from the text of the notice, so the test also proves that the place the
      // user is told really holds the earlier page.
      const [, kept = ''] = /(\S+wiki\.before-\d+)/.exec(takeAccountSwitchNotice() ?? '') ?? []
      return [readData('wiki/work/raw/doc/other.md'), readFileSync(`${kept}/work/raw/doc/mine.md`, 'utf8')]
    },
    ['other', 'mine'],
  ],
  [
    'a to-do that was restored from a backup is not there twice',
    () => {
      // Both versions have the id `a` and differ only in `doneAt`. Comparing whole to-dos would
      // count them as two.
      const store = (fields: object) => writeData('bot/todos.json', { todos: [{ id: 'a', ...fields }] })
      openSpace('kim')
      store({ text: 'Buy milk', doneAt: 1 })
      openSpace(signedOutSpace())
      store({ text: 'Buy milk' })
      openSpace('kim')
      return JSON.parse(readData('bot/todos.json')).todos.length
    },
    1,
  ],
  [
    'data on a disk that is missing is said to be missing, and is there again with the disk',
    () => {
      const disk = `${homedir()}/disk`
      mkdirSync(dataPath(), { recursive: true })
      // The link is made before its target exists, which is how a disk that isn't connected looks.
      symlinkSync(disk, dataPath('wiki'))
      openUserSpace()
      const notice = takeAccountSwitchNotice()
      mkdirSync(disk)
      writeFileSync(`${disk}/page.md`, 'mine')
      openUserSpace()
      // The last value is null because the second opening found the disk and had nothing to
      // report.
      return [notice?.includes(disk), readData('wiki/page.md'), takeAccountSwitchNotice()]
    },
    [true, 'mine', null],
  ],
  [
    'attached files are found after the home folder has moved',
    async () => {
      writeFileSync(`${homedir()}/plan.md`, 'The plan')
      const [file] = await persistAttachments([{ name: 'plan.md', path: `${homedir()}/plan.md` }])
      // The stored path gets a home folder that doesn't exist here, so the file can be read only
      // if `conversation()` points it to the present one.
      const path = file!.path.replace(homedir(), '/Users/earlier')
      writeData('bot/conversation.json', {
        messages: [{ role: 'user', content: '', ts: 1, files: [{ ...file, path }] }],
      })
      const [row] = (await conversation()).rows
      return readFileSync(row!.files![0]!.path, 'utf8')
    },
    'The plan',
  ],
  [
    'a dictation that first fails is on the page of its day, once and with its last words',
    () => {
      // The first attempt has no result. Each update must replace the line on the page: had "See"
      // been left there, the match would return two entries.
      const { id } = appendHistoryEntry({ mode: 'translate', raw: 'Bis dann', result: '', status: 'error' })
      updateHistoryEntry(id, { result: 'See', status: 'ok' })
      updateHistoryEntry(id, { result: 'See you', status: 'ok' })
      return readData(TODAY).match(/ — See.*/g)
    },
    [' — See you'],
  ],
  [
    'old action items stay away from a new machine',
    () => {
      handOverSharedData()
      return actionPickSince()
    },
    1,
  ],
  [
    'a page with the longest possible name can be changed',
    () => {
      // Each of the 84 characters takes three bytes in UTF-8, so with `.md` the name has 252 + 3 =
      // 255 bytes, the limit of many file systems. A temporary file named by adding to it could
      // not be created.
      const name = `wiki/work/wiki/${'长'.repeat(84)}.md`
      writeData(name, '[[Old]]')
      const change = { path: dataPath(name), before: '[[Old]]', after: '[[New]]' }
      return [[...changeFilesAtomic([change])], readData(name)]
    },
    [[undefined], '[[New]]'],
  ],
])('%s', async (_, happens, expected) => {
  expect(await happens()).toEqual(expected)
})
