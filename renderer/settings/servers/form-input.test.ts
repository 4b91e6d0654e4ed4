/*
 * Checks both directions between a saved tool server and its form. `mcpFormOf` must put the mask
 * where a secret is saved, and `mcpInputOf` must give either what is stored or the name of a
 * problem. The first test sends saved servers through both functions, and the later ones start
 * from typed fields.
 */
import { expect, test } from 'vitest'
import { MCP_KEEP_SECRET as MASK, type McpServerInfo } from '../../../src/shared/contract/mcp.ts'
import { MCP_EMPTY_FORM, type McpServerForm, mcpFormOf, mcpInputOf } from './form-input.ts'

const server = (details: Partial<McpServerInfo>): McpServerInfo => ({
  id: 's1',
  name: 'Linear',
  enabled: true,
  headerNames: [],
  envNames: [],
  auth: 'none',
  connected: false,
  ...details,
})
const REMOTE = server({
  url: 'https://mcp.test/mcp',
  headerNames: ['X-Team', 'authorization'],
  auth: 'token',
})
/**
 * The last argument contains a space and must still be one argument after the way through the
 * single line of the form.
 */
const LOCAL = server({ command: 'npx', args: ['-y', 'server', '~/My Files'], envNames: ['KEY'] })

/**
 * The spaces around the name make the expected 'Linear' a check of the trimming too.
 */
const typed = (fields: Partial<McpServerForm>) => ({ ...MCP_EMPTY_FORM, name: ' Linear ', ...fields })

test('an unchanged form keeps every saved secret and the command as it was', () => {
  // The authorization header goes to the token field, whatever its case, and is left out of the
  // lines.
  expect(mcpFormOf(REMOTE)).toMatchObject({ token: MASK, headers: `X-Team: ${MASK}` })
  expect(mcpInputOf(mcpFormOf(REMOTE), REMOTE)).toEqual({
    name: 'Linear',
    url: 'https://mcp.test/mcp',
    headers: { 'X-Team': MASK, authorization: MASK },
  })
  expect(mcpInputOf(mcpFormOf(LOCAL), LOCAL)).toEqual({
    name: 'Linear',
    command: 'npx',
    args: ['-y', 'server', '~/My Files'],
    env: { KEY: MASK },
  })
  expect(mcpFormOf({ ...REMOTE, locked: true })).toEqual({ ...MCP_EMPTY_FORM, name: 'Linear' })
})

test.each<[token: string, header: string | undefined]>([
  [' abc ', 'Bearer abc'],
  ['bearer abc', 'bearer abc'],
  ['Basic YTpi', 'Basic YTpi'],
  ['Token abc', 'Token abc'],
  ['tokenabc', 'Bearer tokenabc'],
  ['', undefined],
])('the token "%s" is sent as "%s"', (token, authorization) => {
  // The typed Authorization line gives way to the token field. With an empty token it is dropped
  // as well, so the last case sends just X-A.
  const form = typed({ url: 'https://a.test', token, headers: 'Authorization: other\nX-A: 1' })
  const headers = { 'X-A': '1', ...(authorization && { Authorization: authorization }) }
  expect(mcpInputOf(form)).toEqual({ name: 'Linear', url: 'https://a.test', headers })
})

test('the variables before a command give way to those of the field, and hidden fields are not used', () => {
  // The broken headers would be refused if there were an address. Without one they are never
  // parsed.
  const form = typed({ command: 'A=1 B=2 npx x', env: 'B=3', headers: 'broken' })
  expect(mcpInputOf(form)).toEqual({ name: 'Linear', command: 'npx', args: ['x'], env: { A: '1', B: '3' } })
})

test.each<[Partial<McpServerForm>, string]>([
  [{ name: ' ' }, 'name'],
  [{ command: 'A=1' }, 'place'],
  [{ url: 'https://a.test', headers: 'X-Key' }, 'headers'],
  [{ command: 'npx', env: '1A=x' }, 'env'],
  [{ url: 'https://a.test', token: `${MASK}abc` }, 'mask'],
  [{ url: 'https://a.test', headers: `X-Key: ${MASK.slice(1)}` }, 'mask'],
  [{ command: 'npx', env: `KEY=abc${MASK}` }, 'mask'],
])('the form with %j is refused because of: %s', (fields, problem) => {
  expect(mcpInputOf(typed(fields), REMOTE)).toBe(problem)
})
