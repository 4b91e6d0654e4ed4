import { dueDate, dueLabel } from '../../../src/shared/dates/due-dates.ts'
import { doAndTell, type Move } from './move.ts'
import type { Talk } from './talk.ts'

/** Tells the weather at a place: for the day that the question names, or else for the next days. */
export function weatherIn(talk: Talk, place: string): Move {
  const answer = doAndTell(talk, 'get_weather', { place: place.trim() })
  const day = dueDate(talk.question)?.date
  if (typeof answer !== 'string' || !day) return answer
  const { text } = dueLabel(day, undefined, talk.language)
  const line = answer.split('\n').find((one) => one.startsWith(`- ${text}`))
  return line?.slice(2) ?? answer
}
