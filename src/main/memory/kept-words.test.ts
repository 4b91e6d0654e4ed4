import { expect, test } from 'vitest'
import { joinsBoth, keepsWhatWasSaid } from './kept-words.ts'

const said = (body: string) => ({ description: '', body })

test.each<[older: string, newer: string, merged: string, isJoined: boolean]>([
  ['他在北京工作', '他现在在上海工作', '他在上海工作', true],
  ['周会在三点', '周会改到四点了', '周会在四点', true],
  ['合同编号是1042', '合同编号更正为1043', '合同编号是1043', true],
  ['李娜住北京', '李娜搬到深圳了', '李娜住深圳', true],
  ['Mara works in Berlin', 'Mara works in Paris now', 'Mara works in Paris', true],
  ['他在北京工作', '他喜欢喝茶', '他喜欢喝茶', false],
  ['王伟对花生过敏', '王伟对芒果也过敏', '王芳对花生和芒果过敏', false],
  ['房租三月交', '房租四月交', '房租五月交', false],
  ['Mara works in Berlin', 'Mara works in Paris now', 'Tom works in Paris', false],
])('a model may merge %j and %j into %j: %s', (older, newer, merged, isJoined) => {
  expect(joinsBoth(said(merged), said(older), said(newer))).toBe(isJoined)
})

test.each([
  ['王芳周三来', '王芳每周三来', true],
  ['王芳周三来', '王伟周三来', false],
  ['王芳周三来', '王芳周四来', false],
  ['Call the bank in March', 'Call the bank in May', false],
])('a model may rewrite %j as %j: %s', (original, rewritten, isKept) => {
  expect(keepsWhatWasSaid(said(rewritten), said(original))).toBe(isKept)
})
