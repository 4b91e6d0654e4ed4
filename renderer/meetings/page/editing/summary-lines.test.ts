/*
 * Checks that a summary survives the way from Markdown into the editor's document and back.
 * `linesOf` reads the Markdown, a test may then paste, delete or press keys, and `markdownOf`
 * writes the result for comparison. An `EditorState` is enough for this, without a view or a
 * browser.
 */
import { EditorState, TextSelection } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { KEYS } from './summary-keys.ts'
import { linesOf, markdownOf, pastedLines, schema } from './summary-lines.ts'

/**
 * Mixes bullet signs, a space before closing asterisks, anchors in the middle of a sentence and a
 * table, since text that nobody touched must come back character by character.
 */
const SUMMARY = `They settled the **pilot**.
一句**重点：**话。

## Key points

* **Price**: €16,500 [@02:22]
  - Above **€17,000 ** she asks [@01:45] her board. [@notes]
  - Never below €11,000 [@31:10] [@internal]
1. First [@00:10]

| a | b |
|---|---|

> 引用`

test('leaves a summary exactly as it was if nothing is changed', () => {
  expect(markdownOf(linesOf(SUMMARY))).toBe(SUMMARY)
})

test('keeps the lines of pasted text', () => {
  // A single break between two paragraphs becomes a blank line, while list items and table rows
  // stay directly below each other.
  const pasted = 'Next:\r\nCall **Ann**\r\n\r\nThen\r\n- Book\r\n- Pay\n\n|a|\n|-|'
  expect(markdownOf(schema.node('doc', null, pastedLines(pasted)))).toBe(
    'Next:\n\nCall **Ann**\n\nThen\n- Book\n- Pay\n\n|a|\n|-|',
  )
})

test('indents the items of an inner list, also tasks', () => {
  // Each level adds 1.25rem. The blank lines before "1. D" must not count as indentation.
  const margins: string[] = []
  linesOf('- A\n  - B\n  - [ ] C\n\n\n  1. D').forEach((line) => {
    const [, { style }] = schema.nodes.line.spec.toDOM!(line) as unknown as [string, { style: string }]
    margins.push(style.split('margin-left: ')[1]!)
  })
  expect(margins).toEqual(['1.25rem', '2.5rem', '2.5rem', '2.5rem'])
})

test.each(['[@notes]', '[@internal]'])(
  'a copied part of a point that others don’t get takes its mark %s along, until it is removed',
  (mark) => {
    const summary = `- They **pay** [@00:10]\n- Ask for **3000 a month** ${mark}`
    const state = EditorState.create({ doc: linesOf(summary) })
    // A line's text begins one position after the line does, and two positions lie between the
    // texts of neighbouring lines. Anchors take up none, so the copy starts at 1 + 8 + 2 + 8 = 19.
    const copied = state.doc.slice(1 + 'They pay'.length + 2 + 'Ask for '.length, state.doc.content.size - 1)
    const end = 1 + 'They pay'.length
    const pasted = state.apply(state.tr.replace(end, end, copied))
    expect(markdownOf(pasted.doc)).toBe(
      `- They **pay3000 a month** [@00:10] ${mark}\n- Ask for **3000 a month** ${mark}`,
    )
    expect(markdownOf(pasted.apply(pasted.tr.delete(end, end + '3000 a month'.length)).doc)).toBe(summary)
  },
)

/** Types at the "|" in a text. The words "Enter" and "Backspace" stand for these keys. */
function typed(markdown: string, ...keys: string[]): string {
  const doc = linesOf(markdown)
  let caret = 0
  // The "|" is found in the document, not in the Markdown, whose list signs and asterisks would
  // shift it. In "9. Nine|" the caret is at 1 + 4 = 5.
  doc.descendants(({ text = '' }, place) => {
    if (text.includes('|')) caret = place + text.indexOf('|')
  })
  let state = EditorState.create({ doc, selection: TextSelection.create(doc, caret) })
  state = state.apply(state.tr.delete(caret, caret + 1))
  for (const key of keys) {
    // A key without a command is inserted as text.
    const isKey = KEYS[key]?.(state, (change) => {
      state = state.apply(change)
    })
    if (!isKey) state = state.apply(state.tr.insertText(key))
  }
  return markdownOf(state.doc)
}

// Splitting inside a text leaves its anchors on both halves, but a new line after its end gets
// none. A first Backspace only removes the bullet; the second joins the lines and their anchors.
test.each([
  ['- **Price**: €|16 [@02:22]', ['1'], '- **Price**: €116 [@02:22]'],
  ['- Saturdays [@04:52] are| open [@05:00]', ['n’t'], '- Saturdays aren’t open [@04:52] [@05:00]'],
  [
    '- A\n  - One| [@00:01]\n- Two [@00:02]',
    ['Enter', 'New'],
    '- A\n  - One [@00:01]\n  - New\n- Two [@00:02]',
  ],
  ['- One.| Two. [@00:01]', ['Enter'], '- One. [@00:01]\n-  Two. [@00:01]'],
  ['9. Nine|', ['Enter', 'Ten'], '9. Nine\n10. Ten'],
  ['- A\n  - One|', ['Enter', 'Enter', 'Up'], '- A\n  - One\n- Up'],
  ['- One|', ['Enter', 'Enter', 'Plain'], '- One\n\nPlain'],
  ['- One [@00:01]\n- |Two [@00:02]', ['Backspace', 'Backspace', ' '], '- One Two [@00:01] [@00:02]'],
  ['## Open|', ['Enter', 'Nothing'], '## Open\n\nNothing'],
])('in %j, typing %j changes the text and keeps the anchors', (before, keys, after) => {
  expect(typed(before, ...keys)).toBe(after)
})
