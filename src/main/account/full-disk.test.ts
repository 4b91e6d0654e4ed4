// During a change of account, the disk may become full, a single step may be refused, or the application may end. Each
// run here is interrupted one disk operation later than the run before, until a run is complete.

import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { activeSpace, adoptLocalSpace, chooseSpace, openUserSpace } from './account-space.ts'

type Trouble = 'one change is refused' | 'the disk gets full' | 'the application ends'

const disk = vi.hoisted(() => ({ changesLeft: Number.POSITIVE_INFINITY, trouble: '' as Trouble }))

vi.mock('node:fs', async (original) => {
  const real = await original<typeof import('node:fs')>()
  const needsRoom = ['mkdirSync', 'symlinkSync', 'writeFileSync'] as const
  const changing = [...needsRoom, 'renameSync', 'rmSync', 'rmdirSync'] as const
  const guarded = changing.map((name) => {
    const change = real[name] as (...given: unknown[]) => unknown
    const whileItWorks = (...given: unknown[]) => {
      const left = disk.changesLeft--
      const isRefused = {
        'one change is refused': left === 0,
        'the disk gets full': left <= 0 && needsRoom.some((one) => one === name),
        'the application ends': left <= 0,
      }
      if (isRefused[disk.trouble]) throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC', syscall: name })
      return change(...given)
    }
    return [name, whileItWorks]
  })
  return { ...real, ...Object.fromEntries(guarded) }
})

useFreshHome()
useBareDesktop()
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
})

function write(path: string, text: string): void {
  mkdirSync(dirname(dataPath(path)), { recursive: true })
  writeFileSync(dataPath(path), text)
}

/** Returns the owners of the data to which the fixed names lead. There must be only one. */
const owners = () => [
  ...new Set(
    ['wiki/page.md', 'bot/chat.json', 'HEARTBEAT.md'].map((path) => readFileSync(dataPath(path), 'utf8')),
  ),
]
const fill = (place: string, owner: string) => {
  for (const path of ['wiki/page.md', 'bot/chat.json', 'HEARTBEAT.md']) write(place + path, owner)
}

const CHANGES: { name: string; before(): void; change(): void; after: [space: string, owner: string] }[] = [
  {
    name: 'another account comes back',
    before() {
      fill('users/lee/', 'Lee')
      fill('users/kim/', 'Kim')
      chooseSpace('kim')
      openUserSpace()
      chooseSpace('lee')
    },
    change: openUserSpace,
    after: ['lee', 'Lee'],
  },
  {
    name: 'a first account takes over what was done before',
    before() {
      openUserSpace()
      fill('', 'Kim')
    },
    change: () => void adoptLocalSpace('kim'),
    after: ['kim', 'Kim'],
  },
  {
    name: 'the folders of an earlier version move into a space',
    before: () => fill('', 'Kim'),
    change: openUserSpace,
    after: ['local', 'Kim'],
  },
]

const TROUBLES: Trouble[] = ['one change is refused', 'the disk gets full', 'the application ends']

test.each(CHANGES.flatMap((change) => TROUBLES.map((trouble) => ({ ...change, trouble }))))(
  '$name completely, at whichever step $trouble',
  ({ before, change, after, trouble }) => {
    const home = process.env.HOME
    for (let run = 0, isOver = false; !isOver; run++) {
      process.env.HOME = `${home}/${run}`
      before()
      Object.assign(disk, { changesLeft: run, trouble })
      try {
        change()
      } catch {}
      isOver = disk.changesLeft >= 0
      disk.changesLeft = Number.POSITIVE_INFINITY
      // If the application keeps running, all data is there and belongs to one person.
      if (trouble !== 'the application ends') expect([run, ...owners()]).toEqual([run, expect.any(String)])
      openUserSpace()
      // If the choice of an account could not even be stored, this happens as soon as it is known who is signed in.
      if (activeSpace() === 'local') adoptLocalSpace(after[0])
      expect([run, activeSpace(), ...owners()]).toEqual([run, ...after])
    }
  },
)

/** Returns the content of all files of the accounts, by their paths. */
const allFiles = () =>
  Object.fromEntries(
    readdirSync(dataPath('users'), { recursive: true, withFileTypes: true })
      // A crash leaves temporary files, which are removed later.
      .filter((entry) => entry.isFile() && !entry.name.includes('.tmp-'))
      .map((entry) => join(entry.parentPath, entry.name))
      .map((path) => [relative(dataPath('users'), path), readFileSync(path, 'utf8')]),
  )

test.each(TROUBLES)(
  'what was made after a log-out comes home once and completely, at whichever step %s',
  (trouble) => {
    const home = process.env.HOME
    const journey = (run: number) => {
      process.env.HOME = `${home}/${trouble}-${run}`
      chooseSpace('kim')
      openUserSpace()
      for (const space of ['kim', 'kim+signed-out']) {
        write(`users/${space}/data/note-taking/day/${space}/session.json`, '{}')
        write(`users/${space}/data/history.json`, JSON.stringify([{ id: space }]))
        write(`users/${space}/bot/conversation.json`, JSON.stringify({ messages: [{ ts: space }] }))
        write(`users/${space}/wiki/default/raw/journal/day.md`, `# Day\n\n- ${space}\n  Best regards\n`)
        write(`users/${space}/wiki/default/raw/doc/plan.md`, `${space} ![](assets/plan.png)`)
        write(`users/${space}/wiki/default/raw/doc/assets/plan.png`, space)
      }
      Object.assign(disk, { changesLeft: run, trouble })
      try {
        openUserSpace()
      } catch {}
      const isOver = disk.changesLeft >= 0
      disk.changesLeft = Number.POSITIVE_INFINITY
      openUserSpace()
      return isOver
    }
    journey(Number.POSITIVE_INFINITY)
    const expected = allFiles()
    expect(Object.keys(expected)).toHaveLength(10)
    for (let run = 0, isOver = false; !isOver; run++) {
      isOver = journey(run)
      expect([run, allFiles()]).toEqual([run, expected])
    }
  },
)
