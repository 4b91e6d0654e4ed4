/*
 * Checks the texts that present a server's tools: `toolListing` gives a line to each tool,
 * `paramSummary` condenses a schema, `toolDetails` shows a single tool, and `nearestNames` offers
 * replacements for an unknown name. Many expected texts are spelled out, so a change of wording or
 * punctuation fails here too.
 */
import { expect, test } from 'vitest'
import { nearestNames, paramSummary, toolDetails, toolListing } from './tool-listing.ts'

/**
 * The default schema has no properties, which is why such tools are listed with empty brackets.
 */
const tool = (name: string, description = '', inputSchema: Record<string, unknown> = { type: 'object' }) => ({
  name,
  description,
  inputSchema,
})

test('sums up the parameters of a tool, those that it needs first', () => {
  // Each property states its type in another way. Of the five `enum` values three are shown, and
  // "null" is left out of a union.
  const properties = {
    description: { type: 'string' },
    title: { type: 'string' },
    priority: { enum: [0, 1, 2, 3, 4] },
    labels: { type: 'array', items: { type: 'string' } },
    assignee: { anyOf: [{ type: 'string' }, { type: 'null' }] },
    team: { type: ['string', 'null'] },
    anything: {},
    place: { properties: {} },
  }
  expect(paramSummary({ properties, required: ['title', 'team'] })).toBe(
    'title: string, team: string, description?: string, priority?: 0|1|2|3|…, labels?: string[], assignee?: string, anything?: any, place?: object',
  )
  // Five of the eight parameters are shown, so three remain.
  expect(paramSummary({ properties }, 5)).toMatch(/, … 3 more$/)
  expect(paramSummary({ properties: 'none' })).toBe('')
})

test('lists all tools, or those that match', () => {
  const tools = [tool('list_teams', 'All teams.'), tool('create_issue')]
  const all = toolListing('mcp:a', tools)
  expect(all).toMatch(/^mcp:a — 2 tools\. /)
  expect(all).toContain('\n- list_teams() — All teams.\n- create_issue()')
  const some = toolListing('mcp:a', tools, { query: ' TEAMS ' })
  expect(some).toMatch(/^mcp:a — 1 of 2 tool matching "TEAMS"\. /)
  expect(some).not.toContain('create_issue')
  expect(toolListing('mcp:a', tools, { query: 'x' })).toContain('\nNothing matched — ')
  expect(toolListing('mcp:a', [])).toContain('\nThis server offers no tools.')
})

test('shortens a long list, first the descriptions, then the parameters, then the list itself', () => {
  const sentences = 'This sentence is short. '.repeat(30)
  // The first line is the heading, so index 1 is the first tool.
  const line = (count: number) =>
    toolListing(
      'mcp:a',
      Array.from({ length: count }, () => tool('a', sentences)),
    ).split('\n')[1]
  // Cuts fall between sentences: 8 of the 30 are kept for a single tool, and 3 once there are 60.
  expect(line(1)).toBe(`- a() — ${'This sentence is short. '.repeat(8).trim()}`)
  expect(line(60)).toBe(`- a() — ${'This sentence is short. '.repeat(3).trim()}`)

  const properties = Object.fromEntries(
    Array.from({ length: 10 }, (_, n) => [`a_long_parameter_${n}`, { type: 'string' }]),
  )
  const many = (count: number) =>
    Array.from({ length: count }, (_, n) => tool(`tool_with_a_long_name_${n}`, sentences, { properties }))
  const names = toolListing('mcp:a', many(60))
  expect(names.split('\n').slice(1)).toEqual(many(60).map(({ name }) => `- ${name}`))
  const most = toolListing('mcp:a', many(1000))
  expect(most.length).toBeLessThanOrEqual(10_000)
  // Two lines aren't tools: the heading and the closing one that counts the rest.
  const listed = most.split('\n').length - 2
  expect(most).toContain(`\n… and ${1000 - listed} more. Narrow it with `)
})

test('shows one tool in full, except for an endless schema', () => {
  const details = toolDetails('mcp:a', tool('b', '', { required: ['c'] }))
  expect(details).toBe(
    'mcp:a · b\n(no description)\n\nParameters (JSON Schema):\n{\n "required": [\n  "c"\n ]\n}',
  )
  const long = toolDetails('mcp:a', tool('b', '', { title: 'x'.repeat(20_000) }))
  expect(long.length).toBeLessThan(8200)
  expect(long).toMatch(/\n… \(schema cut here\)$/)
})

test('reads a schema of any depth', () => {
  const depth = 50_000
  // Built as text, because the point is the depth: code that calls itself for each of the 50,000
  // levels would overflow the stack.
  const deep = JSON.parse(`${'{"type":"array","items":'.repeat(depth)}{}${'}'.repeat(depth)}`)
  const nested = tool('a', '', { properties: { b: deep, c: { enum: [deep] }, d: { const: deep } } })
  expect(toolListing('mcp:a', [nested])).toContain('- a(b?: any[]')
  expect(toolDetails('mcp:a', nested)).toContain('mcp:a · a')
})

test('suggests the names that are most like the wanted one', () => {
  const names = ['list_teams', 'create_issue', 'get_issue']
  expect(nearestNames('issue_create', names, 2)).toEqual(['create_issue', 'get_issue'])
  // Nothing resembles "xyz", yet two names come back, in the order given.
  expect(nearestNames('xyz', names, 2)).toEqual(['list_teams', 'create_issue'])
})
