/*
 * Builds whole prompts from files in a meeting's folder and checks the text that comes out.
 * `promptFor` writes the files and calls `summaryPrompt`, which reads them back, so settings,
 * vocabulary and memories must be in place before it is called. The tests look at the order of the
 * blocks, the unchanging protocol, the user's name, the section by person and the language.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { addVocabularyTerm } from '../../knowledge/vocabulary.ts'
import { folderForId } from '../../meetings/meeting-folders.ts'
import { saveMemory } from '../../memory/change-memories.ts'
import { summaryPrompt } from './prompt.ts'

useFreshHome()
// The locale decides the last language case below: with nothing else to go by, the summary falls
// back to the interface language, here "en".
useBareDesktop({ application: { locale: () => 'en-GB' } })

const ID = '2026-03-01/09-00-00_sync'
const ENGLISH = 'We agreed that the pilot starts in May and that it is paid for by the office. '

/**
 * Has the form of the real transcript. Without the two spaces before the time, `nameUser` and
 * `speakersIn` would not recognise the header.
 */
const block = (speaker: string, text = 'Fine.', time = '00:01 – 00:09') =>
  `## ${speaker}  _(${time})_\n\n${text}\n`

interface Given {
  transcript?: string
  participants?: string[]
  language?: string
  files?: Record<string, unknown>
}

/** Returns the prompt for a meeting with these files in its folder. */
function promptFor({ transcript = block('You'), participants = [], language, files = {} }: Given) {
  mkdirSync(folderForId(ID), { recursive: true })
  // A `session.json` among the given files replaces the empty one, because later keys win.
  for (const [name, content] of Object.entries({ 'session.json': {}, ...files })) {
    writeFileSync(
      join(folderForId(ID), name),
      typeof content === 'string' ? content : JSON.stringify(content),
    )
  }
  return summaryPrompt(ID, transcript, language, participants)
}

/**
 * The second capture repeats a title in capitals. The list of terms is expected to have it once,
 * as first spelled.
 */
const CAPTURES = `# Screen text

[00:10] Figma
Door access roadmap
Ten doors are ready.
Third line

[01:10] Figma
DOOR ACCESS ROADMAP
Pilot rollout
`

test('the model gets everything that belongs to a meeting, in a fixed order', async () => {
  changeSettings({ shareSenderName: 'Sam “S” Vega' })
  addVocabularyTerm('Harborline')
  await saveMemory({ name: 'summary-style-short', body: 'Keep it short.' })
  // Three participants remain once "You", "我" and the empty name are dropped, which is just enough
  // for the GROUP MEETING block; the transcript alone gives two, the user and Ana, as "Room" is no
  // name.
  const { system, user, transcript } = await promptFor({
    transcript: [
      block('You', ENGLISH.repeat(4)),
      block('Ana'),
      block('Room', 'Bye.', '1:31:00 – 1:40:00'),
    ].join('\n'),
    participants: [' Ana ', 'You', '我', '', 'Tom', 'Lea'],
    files: {
      'session.json': { also_spoken: ['zh'], started_at: '2026-03-01T09:00:00' },
      'invite.json': {
        title: 'Harborline pilot',
        isTitled: true,
        invitees: [
          { name: 'Ana Reyes', email: 'ana@harborline.example' },
          { name: 'Blue room', resource: true },
        ],
      },
      'meeting-type.json': { type: 'sales' },
      'context.md': `Price list${'.'.repeat(9000)}`,
      'notes.md': 'Ask Tom ![x](images/note-1.png)\n\n## Summary revisions\n\n### 2026-12-04\n\n> Wrong\n',
      'screen-text.md': CAPTURES,
    },
    language: 'en',
  })
  // Finds each label after an empty line, in capitals or not, when a colon, a bracket or a dash
  // follows it.
  const order = (text: string) =>
    [...text.matchAll(/\n\n([A-Z][A-Za-z' -]+\w)(?=:| \(| —)/g)].map(([, label]) => label)
  expect(order(system.tail)).toEqual([
    'MEETING TYPE',
    'THE USER',
    'GROUP MEETING',
    'LANGUAGE DECISION',
    'Languages spoken',
    "THIS USER'S SUMMARY PREFERENCES",
    'PERSONAL VOCABULARY',
    'LENGTH BUDGET',
  ])
  // The user part starts directly with its first label, so the empty line that the pattern needs
  // is put before it.
  expect(order(`\n\n${user}`)).toEqual([
    'MEETING DATE',
    'ATTENDEES',
    'INVITATION',
    'IN-ROOM RECORDING',
    'REFERENCE DOCUMENTS',
    'MY NOTES',
    'TERMS SEEN ON SCREEN',
    'SCREEN TEXT',
    'TRANSCRIPT',
  ])
  // The last block ends at 1:40:00, which makes 100 minutes.
  expect(system.tail).toContain('about 100 minutes')
  expect(user).toMatch(/^MEETING DATE: Sunday, 2026-03-01 09:00\n\nATTENDEES .*\nAna, Tom, Lea\n/)
  expect(user).toContain(':\n"Harborline pilot"\nAna Reyes (harborline.example)\n\n')
  expect(user).toContain(`:\nPrice list${'.'.repeat(9000)}\n\n`)
  // The image link becomes a placeholder, and the section of summary revisions is gone from the
  // notes.
  expect(user).toContain(':\nAsk Tom [image]\n\n')
  expect(user).toContain(': Door access roadmap · Pilot rollout\n\n')
  expect(user.endsWith(`\n\nTRANSCRIPT:\n${transcript}`)).toBe(true)
  expect(transcript).toMatch(/^## Sam S Vega {2}_\(/)
})

test('the protocol is the same for every meeting, and names the blocks that meetings add', async () => {
  changeSettings({ shareSenderName: 'Sam' })
  const files = { 'notes.md': 'Call Tom', 'context.md': 'Prices', 'screen-text.md': CAPTURES }
  const { system, user } = await promptFor({ participants: ['Ana'], files })
  changeSettings({ shareSenderName: '' })
  const other = await promptFor({ transcript: '大家好。', files: { 'meeting-type.json': { type: 'memo' } } })
  // The second meeting differs in type, transcript and user name. Any of these in the protocol
  // would make its text vary and defeat caching in the gateway.
  expect(other.system.protocol).toBe(system.protocol)

  const labels = [
    'ATTENDEES',
    'MY NOTES',
    'SCREEN TEXT',
    'REFERENCE DOCUMENTS',
    'TRANSCRIPT',
    'THE USER',
    'LENGTH BUDGET',
  ]
  // Each label must stand on both sides: a block renamed in one place only would leave the
  // protocol speaking of something the model can't find.
  for (const label of labels) {
    expect(system.protocol).toContain(label)
    expect(`${system.tail}\n\n${user}`).toContain(`\n\n${label}`)
  }
})

test('the user has the best name that is known', async () => {
  const files = {
    'speakers.json': { _self: [7, ' Sammy '] },
    'invite.json': {
      invitees: [{ name: 'Ana' }, { self: true, name: '' }, { self: true, name: 'Samuel Vega' }],
    },
  }
  // The header is "SAMMY" throughout. It is replaced each time because `speakers.json` makes that
  // name one of the user's own, whatever its case.
  const transcript = block('SAMMY') + block('Ana')
  const nameOver = async (given: Given) =>
    (await promptFor({ transcript, ...given })).transcript.match(/^## (.+?) {2}_/)?.[1]

  // Each step adds a source that wins over the earlier ones, and settings stay in force, so the
  // order of these steps matters. The number in `_self` and the invitee with an empty name are
  // passed over.
  expect(await nameOver({ files: { 'speakers.json': files['speakers.json'] } })).toBe('Sammy')
  expect(await nameOver({ files })).toBe('Samuel Vega')
  changeSettings({ whoIsSpeaking: { selfName: 'Sam Vega' } })
  expect(await nameOver({ files })).toBe('Sam Vega')
  changeSettings({ shareSenderName: 'S. Vega' })
  expect(await nameOver({ files })).toBe('S. Vega')
})

test('the user has no name in the prompt for a voice note', async () => {
  changeSettings({ shareSenderName: 'Sam' })
  const { system, transcript } = await promptFor({ files: { 'meeting-type.json': { type: 'memo' } } })
  expect(system.tail).toContain('MEETING TYPE: voice note')
  expect(system.tail).not.toContain('THE USER')
  expect(transcript).toBe(block('You'))
})

// The larger of two counts decides, not their sum. You, Ana and Tom make 3. In the second row,
// "Speaker" and "Others" are no names, so 2 were heard and 2 invited. "Ana" and "ana" are one
// person. In the last row, 4 invited outweigh 2 heard. A 0 stands for no such block.
test.each([
  { heard: ['You', 'Ana', 'Tom'], invited: [], people: 3 },
  { heard: ['You', 'Speaker', 'Others', 'Ana'], invited: ['Ana', 'Tom'], people: 0 },
  { heard: ['You', 'Ana', 'ana'], invited: ['me'], people: 0 },
  { heard: ['You', 'Ana'], invited: ['Ana', 'Tom', 'Lea', 'Kim'], people: 4 },
])(
  'a section by person is asked for with three people or more: $heard and $invited',
  async ({ heard, invited, people }) => {
    const transcript = heard.map((speaker) => block(speaker)).join('\n')
    const { system } = await promptFor({ transcript, participants: invited })
    expect(system.tail.match(/GROUP MEETING \((\d+)/)?.[1]).toBe(people ? String(people) : undefined)
  },
)

// The English share in the first case is 0.875, so 87.5 and 12.5 both round up and the percentages
// add up to 101. The short default transcript has no dominant language, which lets the recording's
// language decide, unless that is "mixed".
test.each([
  [
    'the one that was mostly spoken',
    { transcript: `${ENGLISH.repeat(7)}${'好'.repeat(34)}` },
    '(counted from the transcript: 88% English, 13% Chinese): write the summary in ENGLISH',
  ],
  ['that of the recording', { language: 'ja' }, 'write the summary in "ja"'],
  ['that of the interface', { language: 'mixed' }, 'write the summary in "en"'],
  [
    'those that the user chose',
    { files: { 'session.json': { summary_language: 'en+zh-Hans' } } },
    'the minutes are BILINGUAL',
  ],
])('the language of the summary is decided: %s', async (_, given: Given, decision) => {
  const { system } = await promptFor(given)
  expect(system.tail).toContain(decision)
  // The two labels exclude each other: both at once would give the model competing instructions
  // about the language.
  expect(system.tail.match(/LANGUAGE DECISION|TIEBREAKER/g)).toHaveLength(1)
})
