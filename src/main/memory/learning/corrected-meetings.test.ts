// What is left of one meeting after another one, which spoke of the same, was deleted.

import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { storeMeeting } from '../../../testing/stored-meeting.ts'
import { loadMemories } from '../memories.ts'
import { forgetMeeting } from './forget-learnt.ts'
import { rememberMeetingFacts } from './meeting-facts.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] }, power: { isOnline: () => true } })

test.each(['pilot', 'staff'])(
  'who deletes the meeting %s keeps what the other one has told',
  async (gone) => {
    vi.spyOn(console, 'log').mockReturnValue()
    vi.useFakeTimers({ now: new Date('2026-10-01T11:00:00Z'), toFake: ['Date'] })
    const facts = {
      staff: 'The Fennel pilot is led by Ann and begins in March.',
      pilot: 'The Fennel pilot is led by Ann and begins in April.',
    }
    answer(IN_HOUSE, ({ body }) =>
      body.includes('CANDIDATE')
        ? saying({ action: 'update', name: 'fennel-pilot', description: facts.pilot, body: facts.pilot })
        : saying({
            facts: [{ n: 1, keep: true, name: 'fennel-pilot', type: 'project', people: [], topic: 'work' }],
          }),
    )
    for (const [title, fact] of Object.entries(facts)) {
      const id = `2026-10-01/10-00-00_${title}`
      storeMeeting(id, { title, started_at: '2026-10-01T10:00:00Z' }, {})
      await rememberMeetingFacts(
        { id, title, startedAt: '2026-10-01T10:00:00Z', participants: [], userName: 'Maya' },
        [fact],
      )
      vi.setSystemTime(Date.now() + 3 * 24 * 3_600_000)
    }
    expect((await loadMemories()).map(({ body }) => body)).toEqual([facts.pilot])
    await forgetMeeting(`2026-10-01/10-00-00_${gone}`)
    expect((await loadMemories()).map(({ body }) => body)).toEqual([
      gone === 'pilot' ? facts.staff : facts.pilot,
    ])
  },
)
