import { expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openLoop } from '../../testing/open-loop.ts'
import { changeLedger, readLedger } from './ledger.ts'
import { dropDeletedMeeting } from './sync-with-meetings.ts'

useFreshHome()
useBareDesktop()

test('what the user has to do doesn’t go with a later meeting that has only spoken of it', () => {
  const source = (key: string, day: string) => ({ key, label: key, at: Date.parse(day) })
  const evidence = [source('day:2026-11-10', '2026-11-10'), source('meeting:pilot', '2026-11-12')]
  changeLedger(
    ({ loops }) => void loops.push(openLoop('2026-11-10T18:00', { what: 'Renew the passport', evidence })),
  )
  dropDeletedMeeting('pilot')
  expect(readLedger().loops).toMatchObject([{ what: 'Renew the passport', evidence: [evidence[0]] }])
})
