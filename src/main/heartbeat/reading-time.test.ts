import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { planCalendarMemories } from './night/calendar-candidates.ts'
import { planGarden } from './night/garden-plan.ts'
import { parseWishes } from './night/garden-reply.ts'
import { planMeetingPeople } from './night/people-met.ts'
import { closingLines, morningMessage } from './review/morning-message.ts'

const NOW = Date.parse('2026-10-09T12:00:00Z')

const memory = (body: string) =>
  ({ name: 'a', type: 'fact', description: '', updatedAt: 0, body }) satisfies MemoryEntry

testReadingTime({
  'the wishes for memories': (text) => {
    const view = {
      all: [memory(text)],
      shown: [memory(text)],
      self: [text],
      dictated: [text],
      seesMail: false,
    }
    const wish = { action: 'save', description: text, body: text, people: [text], aliases: text }
    const ops = [
      { ...wish, name: 'a' },
      { ...wish, name: 'b', from: ['a', text] },
      { ...wish, name: 'c' },
    ]
    return planGarden(parseWishes({ ops })!, view)
  },
  'the calendar, for memories': (text) => {
    const event = {
      title: text,
      location: text,
      meetingUrl: `https://${text}`,
      attendees: [text, `a <${text}`],
    }
    const week = 7 * 24 * 60 * 60_000
    const starts = [1, 2, 3].map((weeks) => new Date(Date.now() + weeks * week).toISOString())
    const startedAt = new Date().toISOString()
    const met = { id: 'a', title: text, startedAt, participants: [text], preview: text }
    return [
      planCalendarMemories(starts.map((startISO) => ({ ...event, startISO, allDay: false }))),
      planMeetingPeople([met, met, met], [text]),
    ]
  },
  'the review of a day': (text) => {
    const imported = [{ title: text, relPath: '' }]
    const earlier = { day: '2026-10-08', message: '', quotesMail: false, imported }
    const review = { ...earlier, message: `**1. ${text}`, reviewedAt: NOW, zh: false, questions: [] }
    return [morningMessage({ ...review, carried: [earlier] }), closingLines(review)]
  },
})
