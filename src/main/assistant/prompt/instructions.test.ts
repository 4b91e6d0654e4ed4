import { expect, test } from 'vitest'
import { toolNamed } from '../tools/tools.ts'
import { PREPARE_GUIDE } from './guides.ts'
import { instructions } from './instructions.ts'

/** Fields of the tools and of their results, and the tools of the Google skill. */
const OTHER_NAMES = 'skill_id tool_name not_connected next_offset export_text extract_id sheet_tabs'.split(
  ' ',
)

test('the model is told of no tool that it does not have', () => {
  const told = `${instructions('', { remembers: true })} ${PREPARE_GUIDE}`
  const names = [...new Set(told.match(/\b[a-z]+(?:_[a-z]+)+\b/g))].filter(
    (name) => !OTHER_NAMES.includes(name),
  )
  expect(names.length).toBeGreaterThan(10)
  expect(names.filter((name) => !toolNamed(name))).toEqual([])
})
