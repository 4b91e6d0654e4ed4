/*
 * Checks which of a meeting's possible summaries is shown, and how Markdown summaries are split
 * into lists or freed of repeated ones. The tests on choosing write files for a stored meeting and
 * then let `resolveSummary` read them back, so they cover the path from disk to result. The
 * remaining ones pass strings straight to the section functions.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { parseSummarySections, stripEmbeddedActionSections } from './summary-sections.ts'
import { resolveSummary } from './summary-source.ts'

useFreshHome()

const ID = '2026-09-16/10-00-00_sync'
/**
 * The heading inside the summary must survive, because a text edited by the user is shown as it
 * is. The 1 is no text and is dropped, which leaves `['a']`.
 */
const EDITED = {
  userEdited: true,
  source: 'claude',
  summary: '## Action Items\n- mine',
  actionItems: ['a', 1],
}
/**
 * Holds malformed lists on purpose: the blank item disappears, and a string in place of a list
 * gives an empty list.
 */
const SERVICE = { summary: 'From the service', action_items: ['b', ' '], waiting_on: 'nobody' }
/**
 * Once its action items are taken out, no summary text is left, so this one must not displace
 * Ombrel's own.
 */
const ONLY_ACTIONS = { summary: '## Action Items\n- b' }
const OWN = { source: 'deepseek', summary: 'Own\n## Action Items\n- c', handoff: { next: 'Ask Lena' } }
const PAGE =
  '# Sync\n\n<!-- ombrel:meeting-summary -->\n## Summary\nOn the page\n<!-- /ombrel:meeting-summary -->'
const MIRROR = '## Summary\nMirror\n## Follow-ups\n- d'

// With a page present, an own file that is readable but blank yields the source `claude`, while a
// torn one yields `deepseek`. The two cases must therefore be kept apart.
test.each([
  [
    'the summary that the user has edited, unchanged',
    { 'finalize.json': EDITED, 'meeting_summary.json': SERVICE },
    { summary: EDITED.summary, summaryEdited: true, finalizeSource: 'claude', actionItems: ['a'] },
  ],
  [
    'the summary by the local service',
    { 'finalize.json': { ...EDITED, userEdited: false }, 'meeting_summary.json': SERVICE },
    { summary: 'From the service', finalizeSource: 'claude', actionItems: ['b'], waitingOn: [] },
  ],
  [
    'the summary that Ombrel has had written, rather than the copy on the page',
    { 'finalize.json': OWN, 'meeting_summary.json': ONLY_ACTIONS, page: PAGE },
    { summary: 'Own', finalizeSource: 'deepseek', handoff: { next: 'Ask Lena' }, summaryDraft: false },
  ],
  [
    'the summary on the page, when Ombrel’s own file has no text',
    { 'finalize.json': { source: 'deepseek', summary: ' ' }, page: PAGE },
    { summary: 'On the page', finalizeSource: 'claude' },
  ],
  [
    'the copy on the page, when Ombrel’s own file is damaged',
    { 'finalize.json': 'torn {', page: PAGE },
    { summary: 'On the page', finalizeSource: 'deepseek' },
  ],
  [
    'that too little was said for a summary',
    { 'finalize.json': { tooShort: true }, 'meeting_summary.txt': MIRROR },
    { summary: undefined, finalizeSource: 'deepseek', summaryTooShort: true },
  ],
  [
    'the summary in the text file',
    { 'finalize.json': 'torn {', 'meeting_summary.txt': MIRROR },
    { summary: 'Mirror', followUps: ['d'] },
  ],
  ['no summary', {}, { summary: undefined, actionItems: [], waitingOn: [], followUps: [], remember: [] }],
])('a meeting shows %s', (_, { page, ...files }: Record<string, unknown>, shown) => {
  // The page is split off from the other files because it lies in the wiki, not in the meeting's
  // folder.
  storeMeeting(ID, { wiki: 'work' }, files)
  if (page) writeData('wiki/work/raw/meetings/10-00-00_sync.md', page)
  // Compares only the fields that a row names.
  expect(resolveSummary(ID, 'work')).toMatchObject(shown)
})

test('what was said without the guests is known also after another program has written the minutes', () => {
  const summary = 'Eve begins in May.\n\n## Among colleagues\n\n- Maya would take the lower offer [@internal]'
  const own = { source: 'deepseek', summary, withoutGuests: ['10:00 – 11:00'] }
  const others = { summary: '## Points\n- Eve begins in May\n- Maya would also take the lower offer' }
  storeMeeting(ID, {}, { 'finalize.json': own, 'meeting_summary.json': others })
  // The text comes from the service, the times from Ombrel's own file. The line about Maya gets
  // the mark although it is reworded, while the one about Eve stays open.
  expect(resolveSummary(ID)).toMatchObject({
    summary: `${others.summary} [@internal]`,
    withoutGuests: own.withoutGuests,
  })
  // What is for everybody stays so, wherever it stands.
  const open = {
    summary: '## Next\n- Eve gets the list.\n- The vans come in June.',
    action_items: ['Send Eve the list'],
  }
  // Sharing the name Eve with the own summary is not enough for a mark, neither in the text nor in
  // the action items.
  storeMeeting(ID, {}, { 'finalize.json': own, 'meeting_summary.json': open })
  expect(resolveSummary(ID)).toMatchObject({ summary: open.summary, actionItems: open.action_items })
})

test('the page is never read from outside the wikis', () => {
  // Joined unchecked, the wiki `..` would lead from `wiki/../raw/meetings` to the page written
  // here, and its source would show up in the result.
  storeMeeting(ID)
  writeData('raw/meetings/10-00-00_sync.md', PAGE)
  expect(resolveSummary(ID, '..')).not.toHaveProperty('finalizeSource')
})

test('the lists of a Markdown summary are read from the sections with their names', () => {
  const markdown = `before
# Summary
Beta in May.

- Price is open
## Action items
- Tom writes the plan
not a bullet
* Lena calls
-
### Waiting on others
- the bank
## waiting on
- Priya
## Next steps
- none of these
## Summary
And more.`
  // Text before the first heading is lost, and both Summary sections are joined. Priya precedes
  // the bank because the lists follow the order of the names looked up, not that of the text.
  expect(parseSummarySections(markdown)).toEqual({
    summary: 'Beta in May.\n\n- Price is open\nAnd more.',
    actionItems: ['Tom writes the plan', 'Lena calls'],
    waitingOn: ['Priya', 'the bank'],
    followUps: [],
  })
})

// Case, emphasis and whatever follows a colon or bracket are ignored, so `**Action Items:** today`
// is compared as `action items`. `Recommended actions` stays, since the name has to match from its
// beginning.
test.each([
  ['## Action Items', true],
  ['### **Action Items:** today', true],
  ['## Follow-ups (by Friday)', true],
  ['# 行动项', true],
  ['## ACTIONS', true],
  ['## Recommended actions', false],
  ['## Risks', false],
])('whether the section %j repeats the action items: %s', (heading, isRepeated) => {
  // The Later section shows that dropping ends at the next heading.
  const summary = `Intro\n\n${heading}\n- one\n\n## Later\n- two`
  const kept = isRepeated ? 'Intro\n\n## Later\n- two' : summary
  expect(stripEmbeddedActionSections(summary)).toBe(kept)
  // Without any `#` the text returns untouched, even its blank lines and the space at the end.
  expect(stripEmbeddedActionSections('Action Items\n\n\n\n- one ')).toBe('Action Items\n\n\n\n- one ')
})
