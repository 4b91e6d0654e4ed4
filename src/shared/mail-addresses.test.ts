/*
 * Feeds address lists to `mailboxesIn` and compares the people it finds, in their order, with a
 * flattened text.
 */
import { expect, test } from 'vitest'
import { mailboxesIn } from './mail-addresses.ts'

test.each([
  ['Duarte, Ines <ines@a.example>', 'Duarte, Ines=ines@a.example'],
  ['"Duarte, Ines" <INES@a.example>,bo@a.example', 'Duarte, Ines=ines@a.example | =bo@a.example'],
  [
    'Duarte, Ines <ines@a.example>, Lind, Mia <mia@a.example>',
    'Duarte, Ines=ines@a.example | Lind, Mia=mia@a.example',
  ],
  ['bo@a.example, Duarte, Ines <ines@a.example>', '=bo@a.example | Duarte, Ines=ines@a.example'],
  ['Ann; Ben <ben@a.example>', 'Ann= | Ben=ben@a.example'],
  ['Cy, Ann, Ben <ben@a.example>', 'Cy= | Ann, Ben=ben@a.example'],
  ['Ann, <ben@a.example>', 'Ann= | =ben@a.example'],
  [
    'Ann Lee <ann@a.example> <bo@a.example>\n小林 <lin@a.example>、cy@a.example',
    'Ann Lee=ann@a.example | =bo@a.example | 小林=lin@a.example | =cy@a.example',
  ],
  ['cy@a.example Ben <ben@a.example>', '=cy@a.example | Ben=ben@a.example'],
  ['"bo@a.example" <eve@x.example>', 'bo@a.example=eve@x.example'],
  ['bo@a.example cy@ someone', '=bo@a.example | =cy@ | someone='],
  ['<@U12>, "Ann', '<@U12>= | Ann='],
  [' ,; ', ''],
])('reads the people in %j', (text, people) => {
  // An empty list joins to an empty text, which the row of bare separators expects.
  expect(
    mailboxesIn(text)
      .map(({ name, address }) => `${name}=${address}`)
      .join(' | '),
  ).toBe(people)
})
