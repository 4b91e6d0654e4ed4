/*
 * Checks which last lines of a text become chips and which stay in it as code or quotation.
 */
import { expect, test } from 'vitest'
import { splitChips } from './chips.ts'

// One line in a fenced block that is no chip, or looks like Python, keeps the whole block in the
// text. Of four chips, the first stays there too.
test.each([
  [
    'Shall I?\n\n>>> Yes, go ahead\n>> [connect:n8n] Connect n8n\n',
    'Shall I?',
    ['Yes, go ahead', '[connect:n8n] Connect n8n'],
  ],
  ['One\n>>> a\n>>> b\n>>> c\n>>> d', 'One\n>>> a', ['b', 'c', 'd']],
  ['Pick:\n```text\n>>> Monday\n\n>>> Friday\n```\n', 'Pick:', ['Monday', 'Friday']],
  ['Pick:\n  `>>> Monday`', 'Pick:', ['Monday']],
  ['>>> [Open it](https://a.b)', '', ['Open it']],
  ['```\n>>> quoted\nnot a chip\n```', '```\n>>> quoted\nnot a chip\n```', []],
  ['```python\n>>> total\n```', '```python\n>>> total\n```', []],
  ['```\n>>> import os\n>>> os.getcwd()\n```', '```\n>>> import os\n>>> os.getcwd()\n```', []],
  [
    '```c++\nint a;\n```\n>>> Explain it\n```\n>>> Run it\n```',
    '```c++\nint a;\n```',
    ['Explain it', 'Run it'],
  ],
  ['> a quotation', '> a quotation', []],
])('the chips are taken off the text %j', (written, text, chips) =>
  expect(splitChips(written)).toEqual({ text, chips }),
)

test("a chip that must not be shown is removed and doesn't count towards the three", () => {
  const isFit = (chip: string) => chip !== 'x'
  // Lines are read from the end: c is taken, x is dropped, then b and a fill the three.
  expect(splitChips('T\n>>> a\n>>> b\n>>> x\n>>> c', isFit)).toEqual({ text: 'T', chips: ['a', 'b', 'c'] })
})
