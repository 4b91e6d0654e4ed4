import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { listMeetings } from '../meetings/meeting-store.ts'
import { whileWriting } from './being-written.ts'

let shown: string | undefined
const look = async () => {
  shown = (await listMeetings())[0]?.summaryState
}

useFreshHome()
// Stands for a page that reads its list again whenever it hears of a change.
useBareDesktop({ windows: { all: () => [{ send: look }] as never } })

test('lists show that a summary is being written until the last work on it has ended, even with an error', async () => {
  storeMeeting('2026-12-02/10-00-00_sync', { ended_at: '2026-12-02T11:00:00Z' })
  const [one, other] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  const works = [one, other].map(({ promise }) => whileWriting('2026-12-02/10-00-00_sync', () => promise))
  await vi.waitFor(() => expect(shown).toBe('writing'))
  one.resolve()
  await works[0]
  await look()
  expect(shown).toBe('writing')
  other.reject(new Error('refused'))
  await expect(works[1]).rejects.toThrow('refused')
  await vi.waitFor(() => expect(shown).toBe('none'))
})
