import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { captureStats } from './week-numbers.ts'

useFreshHome()
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({ now: new Date('2026-11-30T09:00'), toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

test('the numbers of the week count what was captured in the last seven days, and nothing else', async () => {
  expect(await captureStats()).toEqual({ meetings: 0, dictations: 0, journalEntries: 0 })

  for (const day of ['23', '24', '29']) {
    const started_at = `2026-11-${day}T07:00:00.000Z`
    storeMeeting(`2026-11-${day}/0800_sync`, { started_at, ended_at: started_at })
  }
  const note = { kind: 'note', started_at: '2026-11-29T08:00:00.000Z', ended_at: '2026-11-29T08:01:00.000Z' }
  storeMeeting('2026-11-29/0900_idea', note)
  storeMeeting('2026-11-30/0955_now', { started_at: '2026-11-30T08:55:00.000Z', status: 'recording' })
  const dictated = (ts: string, changes = {}) => ({
    ...{ id: ts, ts: new Date(ts).getTime(), mode: 'fix', raw: 'a', result: 'a', status: 'ok' },
    ...changes,
  })
  writeData('data/dictation-history.json', [
    dictated('2026-11-29T10:00'),
    dictated('2026-11-28T10:00', { status: 'empty' }),
    dictated('2026-11-27T10:00', { mode: 'ask' }),
    dictated('2026-11-23T08:59'),
  ])
  const page = (...lines: string[]) => ['# Journal', '', ...lines].join('\n')
  writeData('wiki/default/raw/journal/2026-11-22.md', page('- **10:00** — Too old'))
  writeData(
    'wiki/default/raw/journal/2026-11-23.md',
    page('- **08:59** — Too old', '- **09:00** — Counts', '  - **11:00** a further line of it', '- **Own**'),
  )
  writeData('wiki/default/raw/journal/2026-11-30.md', page('- **08:00** — Counts', 'Not an entry'))
  writeData(
    'wiki/default/raw/journal/2026-11-29.md',
    page('- **08:00** — 🎙 Sync — The meeting', '- **10:00** — a'),
  )
  writeData('wiki/default/raw/journal/notes.md', page('- **10:00** — No day'))
  expect(await captureStats()).toEqual({ meetings: 2, dictations: 1, journalEntries: 3 })
})
