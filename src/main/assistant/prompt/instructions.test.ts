/*
 * Guards the prompt texts against naming a tool that is not there. It gathers the instructions
 * with and without agents, the guide for prepared actions, the routine texts and the tools' own
 * descriptions, then looks up each name in them that is written like a tool.
 */
import { expect, test } from 'vitest'
import { record } from '../../../shared/untrusted.ts'
import { EVENING_PREVIEW, MORNING_BRIEF, WEEKLY_RECAP } from '../../tasks/schedules/routine-instructions.ts'
import { TOOLS, toolNamed } from '../tools/tools.ts'
import { PREPARE_GUIDE } from './context/guides.ts'
import { instructions } from './instructions.ts'

/** Names that look like tools, but are fields of results, values of arguments or tools of skills. */
const OTHER_NAMES =
  'not_connected next_offset export_text extract_id sheet_tabs create_reminder replace_section'.split(' ')

test('the instructions mention no tool that does not exist', () => {
  const told = [
    instructions('', { remembers: true, hasAgents: false }),
    instructions('', { remembers: true, hasAgents: true }),
    PREPARE_GUIDE,
    ...[MORNING_BRIEF, EVENING_PREVIEW, WEEKLY_RECAP].flatMap((texts) => Object.values(texts)),
    ...TOOLS.map(({ description, parameters }) => description + JSON.stringify(parameters)),
  ]
  // Only lower-case words joined by underscores match, so a tool named by a single word would go
  // unnoticed.
  const names = new Set(told.join(' ').match(/\b[a-z]+(?:_[a-z]+)+\b/g))
  const fields = TOOLS.flatMap(({ parameters }) => Object.keys(record(parameters.properties)))
  const known = new Set([...OTHER_NAMES, ...fields])
  const unknown = [...names].filter((name) => !toolNamed(name) && !known.has(name))
  // Without this, a pattern that matched nothing would leave `unknown` empty and the test would
  // pass.
  expect(names.size).toBeGreaterThan(20)
  expect(unknown).toEqual([])
})
