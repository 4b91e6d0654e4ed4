import { expect, test } from 'vitest'
import { titleTerms } from './title-terms.ts'

test.each([
  ['Who is Priya?', ['priya']],
  ['王小明是谁', ['王小明']],
  ['王小明 是谁？', ['王小明']],
  ['项目进展怎么样', ['项目进展']],
  ['新版什么时候发布？', ['新版发布']],
  ['tell me about the "Q4" launch!', ['q4', 'launch']],
  ['Kestrel 是什么', ['kestrel']],
  ['how to', ['how', 'to']],
  ['  ', []],
])('the words that a title must have for "%s"', (query, terms) => {
  expect(titleTerms(query)).toEqual(terms)
})
