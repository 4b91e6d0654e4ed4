import { existsSync, readdirSync, utimesSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, relative } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { startDailyTidying } from './daily-tidying.ts'

useFreshHome()
useBareDesktop({ application: { locale: () => 'en' } as never, windows: { all: () => [] } })
afterEach(() => void vi.useRealTimers())

const DAY_MS = 24 * 60 * 60 * 1000

test('after forty days without a restart, nothing lies about that a restart would remove', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'setInterval'] })
  const write = (path: string, at = Date.now()) => {
    writeData(path, 'x')
    utimesSync(dataPath(path), at / 1000, at / 1000)
  }
  const nextDay = () => {
    // The computer sleeps for most of the day, and its timers with it.
    vi.setSystemTime(Date.now() + (23 / 24) * DAY_MS)
    return vi.advanceTimersByTimeAsync(DAY_MS / 24)
  }
  startDailyTidying()
  for (let day = 1; day < 40; day++) {
    write(`data/snaps/snap-${day}.png`)
    write(`bot/todos.json.tmp-812-${day}-abc`)
    for (const run of ['a', 'b', 'c', 'd', 'e']) write(`logs/agents/${100 + day}-${run}.log`)
    await nextDay()
  }
  const copy = join(homedir(), 'Library', 'Application Support', 'Ombrel', 'workspace-copies', 'shop', 'run')
  write(relative(dataPath(), join(copy, 'plan.md')))
  utimesSync(copy, Date.now() / 1000, Date.now() / 1000 - 2 * 24 * 60 * 60)
  await nextDay()
  const names = (...folder: string[]) => readdirSync(dataPath(...folder))
  // On a slow machine, the tidying of the day before may still be at work.
  await vi.waitFor(() => {
    expect(existsSync(copy)).toBe(false)
    expect(names('data', 'snaps')).toHaveLength(29)
    expect(names('logs', 'agents')).toHaveLength(100)
    expect(names('bot').filter((name) => name.includes('tmp'))).toEqual([])
  })
})
