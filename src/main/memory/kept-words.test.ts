import { expect, test } from 'vitest'
import { keepsWhatWasSaid } from './kept-words.ts'

const said = (body: string) => ({ description: '', body })

test.each([
  ['王芳周三来', '王芳每周三来', true],
  ['王芳周三来', '王伟周三来', false],
  ['王芳周三来', '王芳周四来', false],
  ['Call the bank in March', 'Call the bank in May', false],
])('a model may rewrite %j as %j: %s', (original, rewritten, isKept) => {
  expect(keepsWhatWasSaid(said(rewritten), said(original))).toBe(isKept)
})
