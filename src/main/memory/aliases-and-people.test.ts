/*
 * Checks that lists, JSON, broken JSON and plain text with Western or Chinese commas all end as
 * short lists without duplicates, and that unusable input gives an empty list.
 */
import { expect, test } from 'vitest'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'

test.each([
  [
    [' Oolong Tea', 'oolong tea', '乌龙茶', '', null, { name: 'tea' }, 'Takeout'],
    ['oolong tea', '乌龙茶', 'takeout'],
  ],
  ['["Food, hot", "lunch"]', ['food, hot', 'lunch']],
  ['[food, "lunch"', ['food', 'lunch']],
  ['food, lunch，dining、takeout', ['food', 'lunch', 'dining', 'takeout']],
  [Array.from({ length: 12 }, (_, at) => at), ['0', '1', '2', '3', '4', '5', '6', '7']],
  ['x'.repeat(50), ['x'.repeat(40)]],
  [7, []],
])('aliases of %j', (raw, aliases) => {
  expect(cleanAliases(raw)).toEqual(aliases)
})

test('each person is listed once, as first written, and placeholders for unknown speakers are left out', () => {
  // The double space is collapsed before names are compared in lower case, so "ANN LEE" meets the
  // key "ann lee" and is dropped.
  expect(cleanPeople(['Speaker 1', 'Ann  Lee', 'ANN LEE', ' ', '王伟'])).toEqual(['Ann Lee', '王伟'])
  expect(cleanPeople('Ann Lee、Bob Kim, 对方')).toEqual(['Ann Lee', 'Bob Kim'])
  expect(cleanPeople(undefined)).toEqual([])
})
