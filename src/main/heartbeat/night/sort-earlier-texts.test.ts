import { expect, test } from 'vitest'
import { sortedText } from './sort-earlier-texts.ts'

const [NOW, THEN] = ['2026-11-05', '2026-10-20']

test.each([
  [
    'a correction',
    ['Paula works at the town library now.', "Paula runs the reception at Clara's practice."],
    { outdated: [1, 7], repeated: [] },
    "Paula works at the town library now.\nPreviously: Paula runs the reception at Clara's practice. (until 2026-11-05)",
  ],
  [
    'a correction beside what only repeats it, and what still holds',
    [
      "Finn's swimming is back on Thursdays, at five.",
      'Finn has swimming on Tuesdays at four. Finn swims. Jan picks him up on Mondays.\nPreviously: Fridays (until 2026-10-20)',
    ],
    { outdated: [1], repeated: [2] },
    "Finn's swimming is back on Thursdays, at five.\nPreviously: Finn has swimming on Tuesdays at four. (until 2026-11-05)\nPreviously: Fridays (until 2026-10-20)\n\nEarlier (2026-10-20):\nJan picks him up on Mondays.",
  ],
  [
    'a new role beside an older one',
    ['Tom is the CFO now.', 'Tom is head of sales.', 'Tom works with Dr. Weber. Tom sells.'],
    { outdated: [1, 3], repeated: [] },
    'Tom is the CFO now.\nPreviously: Tom is head of sales. Tom sells. (until 2026-11-05)\n\nEarlier (2026-10-20):\nTom works with Dr. Weber.',
  ],
  [
    'a new phone number beside a role',
    ['Paula has a new number: 0160 555.', 'Paula runs the reception. Her phone is 0171 234.'],
    { outdated: [2], repeated: [] },
    'Paula has a new number: 0160 555.\nPreviously: Her phone is 0171 234. (until 2026-11-05)\n\nEarlier (2026-10-20):\nPaula runs the reception.',
  ],
  [
    'an allergy, which another one doesn’t end',
    ['Bo is allergic to bees.', 'Bo is allergic to nuts.'],
    { outdated: [1], repeated: [] },
    'Bo is allergic to bees.\n\nEarlier (2026-10-20):\nBo is allergic to nuts.',
  ],
  [
    'a “repeated” sentence with a number of its own',
    ['Home visits are €85.', 'Massages cost €60.'],
    { outdated: [], repeated: [1] },
    'Home visits are €85.\n\nEarlier (2026-10-20):\nMassages cost €60.',
  ],
  [
    'nothing, if nothing was corrected',
    ['Tom sings.', 'Tom plays chess.'],
    { outdated: [], repeated: [7] },
    'Tom sings.\n\nEarlier (2026-10-20):\nTom plays chess.',
  ],
  ['an unusable answer', ['Tom is the CFO now.', 'Tom is head of sales.'], { outdated: 'all' }, null],
])('what a memory said earlier is sorted: %s', (_, [now, ...older], reply, sorted) => {
  const earlier = older.map((text) => ({ text, day: THEN }))
  expect(sortedText([{ text: now!, day: NOW }, ...earlier], reply)).toBe(sorted)
})
