/*
 * Checks that readFoundLoops turns a reply of any form into clean loops and never throws on the
 * forms tried here. The replies are plain values handed straight to the reader, with no model,
 * ledger or clock involved, so the day is passed in as well. Single fields go through a helper
 * that wraps one row in a reply.
 */
import { expect, test } from 'vitest'
import { readFoundLoops } from './read-reply.ts'

/**
 * The limits below count from this day. 60 days back is 2026-10-31, and 730 days ahead is
 * 2028-12-29, one day short of two years because 2028 has a February 29.
 */
const TODAY = '2026-12-30'

const mined = (row: unknown) => readFoundLoops({ loops: [row] }, { max: 6, today: TODAY }).loops[0]

// The third row has full confidence, so only its length rules it out. The lease is due in 2019,
// far outside the window, and loses its time along with its date; its stakes of 9 become 3. The
// unknown kind "errand" becomes "mine".
test('reads the loops that a model has found, without those that are uncertain, too short or malformed', () => {
  const answer = {
    loops: [
      {
        what: '  Send Lena\n the revised deck ',
        kind: 'mine',
        who: ['Lena', 'me'],
        due: '2027-01-08',
        due_time: null,
        due_source: 'stated',
        origin: 'explicit',
        stakes: 2,
        confidence: 0.9,
        quote: "I'll send it  on Friday",
        same_as: null,
        action: 0,
      },
      { what: 'Maybe look at the roadmap', confidence: 0.3 },
      { what: 'x', confidence: 1 },
      { what: '续签办公室租约', due: '2019-01-01', due_time: '9:00', stakes: 9, origin: 'inferred' },
      {
        what: 'Choose the venue',
        kind: 'errand',
        due: 'next Friday',
        same_as: 'abcdefgh',
        source: '[chat:5]',
      },
      'nonsense',
      null,
    ],
    resolved: [{ id: ' qrstuvwx ', why: 'Sent  this morning' }, { id: 'QRST', why: 'done' }, 7],
  }
  expect(readFoundLoops(answer, { max: 6, today: TODAY })).toEqual({
    loops: [
      {
        what: 'Send Lena the revised deck',
        kind: 'mine',
        who: ['Lena'],
        due: '2027-01-08',
        dueSource: 'stated',
        origin: 'explicit',
        stakes: 2,
        confidence: 0.9,
        quote: "I'll send it on Friday",
        action: 0,
      },
      { what: '续签办公室租约', kind: 'mine', who: [], origin: 'inferred', stakes: 3, confidence: 0.6 },
      {
        what: 'Choose the venue',
        kind: 'mine',
        who: [],
        origin: 'explicit',
        stakes: 2,
        confidence: 0.6,
        sameAs: 'abcdefgh',
        source: 'chat:5',
      },
    ],
    resolved: [{ id: 'qrstuvwx', why: 'Sent this morning' }],
  })
})

test.each([
  ['2026-10-31', '2026-10-31'],
  ['2026-10-30', undefined],
  ['2028-12-29', '2028-12-29'],
  ['2028-12-30', undefined],
  ['2028-02-29', '2028-02-29'],
  ['2027-02-29', undefined],
  ['2027-1-8', undefined],
  [20270108, undefined],
])('the date %s is read as %s', (due, kept) => {
  expect(mined({ what: 'Renew the lease', due })?.due).toBe(kept)
})

// The row needs a valid date, since a time is kept only beside one.
test.each([
  ['9:05', '09:05'],
  ['23:59', '23:59'],
  ['24:00', undefined],
  ['10:75', undefined],
  ['noon', undefined],
])('the time %s is read as %s', (due_time, kept) => {
  expect(mined({ what: 'Renew the lease', due: TODAY, due_time })?.dueTime).toBe(kept)
})

// The last reply has a text of 1.6 million characters. It is dropped whole, not cut to size,
// because it is far beyond 160.
test.each([
  null,
  [],
  'cut off {"loops": [',
  { loops: { what: 'Renew the lease' }, resolved: 'all' },
  { loops: [{ what: { text: 'Renew the lease' } }, { what: ['Renew the lease'] }, [['Renew the lease']]] },
  { loops: [{ what: 'Renew the lease '.repeat(100_000) }], resolved: [{ id: { a: 1 } }] },
])('finds nothing in a reply of another form', (answer) => {
  expect(readFoundLoops(answer, { max: 6, today: TODAY })).toEqual({ loops: [], resolved: [] })
})

// Reading stops at the fourth good row, and a name repeated a thousand times counts once.
test('reads no more loops than asked for, however many there are', () => {
  const loops = Array.from({ length: 10_000 }, (_, at) => ({
    what: `Matter ${at}`,
    who: Array(1000).fill('Lena'),
  }))
  const read = readFoundLoops({ loops }, { max: 4, today: TODAY }).loops
  expect(read.map(({ what }) => what)).toEqual(['Matter 0', 'Matter 1', 'Matter 2', 'Matter 3'])
  expect(read[0]?.who).toEqual(['Lena'])
})
