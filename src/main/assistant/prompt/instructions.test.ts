import { expect, test } from 'vitest'
import { EVENING_PREVIEW, MORNING_BRIEF, WEEKLY_RECAP } from '../../tasks/schedules/routine-instructions.ts'
import { TOOLS, toolNamed } from '../tools/tools.ts'
import { PREPARE_GUIDE } from './guides.ts'
import { instructions } from './instructions.ts'

/** Fields of the tools and of their results, and the tools of the skills. */
const OTHER_NAMES =
  'skill_id tool_name not_connected next_offset export_text extract_id sheet_tabs create_reminder replace_section'

test('the model is told of no tool that it does not have', () => {
  const told = [
    instructions('', { remembers: true }),
    PREPARE_GUIDE,
    ...[MORNING_BRIEF, EVENING_PREVIEW, WEEKLY_RECAP],
    ...TOOLS.map(({ description, parameters }) => description + JSON.stringify(parameters)),
  ]
  const names = new Set(told.join(' ').match(/\b[a-z]+(?:_[a-z]+)+\b/g))
  const unknown = [...names].filter((name) => !toolNamed(name) && !OTHER_NAMES.split(' ').includes(name))
  expect(names.size).toBeGreaterThan(20)
  expect(unknown).toEqual([])
  // What waits for its own issue.
  expect(told.join(' ')).not.toMatch(/\[setup:|\[reconnect|\bdelegat|teammate|\bmcp\b/i)
})
