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
    "Finn's swimming is back on Thursdays, at five.\nJan picks him up on Mondays.\nPreviously: Finn has swimming on Tuesdays at four. (until 2026-11-05)\nPreviously: Fridays (until 2026-10-20)",
  ],
  [
    'a new role beside an older one',
    ['Tom is the CFO now.', 'Tom is head of sales.', 'Tom works with Dr. Weber. Tom sells.'],
    { outdated: [1, 3], repeated: [] },
    'Tom is the CFO now.\nTom works with Dr. Weber.\nPreviously: Tom is head of sales. Tom sells. (until 2026-11-05)',
  ],
  [
    'a new phone number beside a role',
    ['Paula has a new number: 0160 555.', 'Paula runs the reception. Her phone is 0171 234.'],
    { outdated: [2], repeated: [] },
    'Paula has a new number: 0160 555.\nPaula runs the reception.\nPreviously: Her phone is 0171 234. (until 2026-11-05)',
  ],
  [
    'a sentence of which a part still holds',
    ['Paula has a new number: 0160 555.', 'Paula runs the reception, phone 0171 234.'],
    { outdated: [1], repeated: [], dated: [1] },
    'Paula has a new number: 0160 555.\n\nEarlier (2026-10-20):\nPaula runs the reception, phone 0171 234.',
  ],
  [
    'words that count from their day',
    [
      'Ann leads design.',
      'Ann moves in 9 days. She sings on Tuesdays. She sells.',
      '安下周去北京。她每周四唱歌。',
    ],
    { outdated: [3], repeated: [] },
    'Ann leads design.\nShe sings on Tuesdays.\n她每周四唱歌。\nPreviously: She sells. (until 2026-11-05)\n\nEarlier (2026-10-20):\nAnn moves in 9 days.\n\nEarlier (2026-10-20):\n安下周去北京。',
  ],
  [
    'a “repeated” sentence with a number of its own',
    ['Home visits are €85.', 'Massages cost €60.'],
    { outdated: [], repeated: [1] },
    'Home visits are €85.\nMassages cost €60.',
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
