/*
 * Checks `placeIn` with texts in which a ^ marks the caret; it is taken out before the call.
 */
import { expect, test } from 'vitest'
import { placeIn } from './shared-text.ts'

test.each([
  ['below', 'Agenda: ^\nBudget', 'Agenda: ^\nBudget\n\n## Decision'],
  ['above', 'Agenda: ^\nBudget', 'Today\nAgenda: ^\nBudget'],
  ['above and below', 'Agenda: ^ x\nBudget', 'Today\nAgenda: ^ x\nBudget\nMore'],
  ['at the place itself', 'Agenda^', 'Agenda^\nBudget'],
  ['everywhere', 'Agenda^', 'New^'],
])('the caret stays at the same words when somebody else writes %s', (_, before, after) => {
  // For "above", 8 becomes 14: "Today" and its line break add 6.
  const place = placeIn(after.replace('^', ''), before.replace('^', ''), before.indexOf('^'))
  expect(place).toBe(after.indexOf('^'))
})
