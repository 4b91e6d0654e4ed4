// Writes what is known about a day as one text for the model. When it gets too long, what matters least is left out first.

import { excerpt } from '../../../shared/text.ts'

const MOST_CHARS = 12_000
/** A section isn't shortened to fewer lines than this. */
const FEWEST_LINES = 4

const SECTIONS = [
  'MEETINGS',
  'OPEN ACTIONS (all recent meetings)',
  'JOURNAL (day page timeline)',
  'CHAT',
  'DICTATIONS',
  'OPEN TO-DOS',
  'ALREADY SCHEDULED FOR THE NEXT DAY',
  'ALREADY IN KNOWLEDGE',
  'NEXT-DAY CALENDAR',
  'MEMORY INDEX',
] as const

export type DaySections = Record<(typeof SECTIONS)[number], string[]>

/** What may be left out, in this order. The other sections are kept. */
const SHORTENED: [section: keyof DaySections, leftOut: 'all' | 'first' | 'last'][] = [
  ['MEMORY INDEX', 'all'],
  ['OPEN ACTIONS (all recent meetings)', 'all'],
  ['JOURNAL (day page timeline)', 'first'],
  ['CHAT', 'first'],
  ['DICTATIONS', 'last'],
  ['OPEN TO-DOS', 'all'],
]

export function dayText(sections: DaySections): string {
  const kept = { ...sections }
  const written = () =>
    SECTIONS.map((name) => `## ${name}\n${kept[name].join('\n') || '(none)'}`).join('\n\n')
  const isTooLong = () => written().length > MOST_CHARS

  for (const [name, leftOut] of SHORTENED) {
    if (leftOut === 'all' && isTooLong()) kept[name] = []
    while (kept[name].length > FEWEST_LINES && isTooLong()) {
      const quarter = Math.ceil(kept[name].length / 4)
      kept[name] = leftOut === 'first' ? kept[name].slice(quarter) : kept[name].slice(0, -quarter)
    }
  }
  const text = written()
  if (text.length <= MOST_CHARS) return text
  const end = text.lastIndexOf('\n', MOST_CHARS)
  return excerpt(text, 0, end > 0 ? end : MOST_CHARS)
}
