/*
 * Hands over the ways in which a calendar's text reaches the parsers: as an answer, after a date,
 * in an event's fields and as a refusal.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { friendlyError, readAnswer, refusal } from './calendar-answer.ts'

testReadingTime({
  'a calendar answer': (text) => [readAnswer(text), readAnswer(`2026-10-09 ${text}`)],
  'an event': (text) =>
    readAnswer(JSON.stringify([{ start: text, title: text, location: text, attendees: [text] }])),
  "a calendar's refusal": (text) => [friendlyError(text), refusal(text)],
})
