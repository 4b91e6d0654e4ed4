/*
 * Checks how a tool's state, its connection and its presence are derived from what is known. The
 * cases look tools up by id in the real `TOOLS` catalogue, so a changed id or sign-in type there
 * can fail them too.
 */
import { expect, test } from 'vitest'
import { TOOLS } from './catalogue.ts'
import { type Connections, isConnected, isInstalled, toolState } from './tool-state.ts'

/**
 * `change` replaces single fields of a working sign-in that covers only the calendar. That is why
 * 'gmail' is unconnected with the same status that connects 'google-calendar'.
 */
const signedIn = (change: Partial<Connections['google']> = {}): Partial<Connections> => ({
  google: { signedIn: true, services: ['calendar'], refused: [], expired: false, ...change },
})

/**
 * Empty lists mean "known, and there are none", while null means "not known yet". Each case lays
 * its own fields over this.
 */
const KNOWN: Connections = { providers: [], expired: [], connectable: null, google: null }

// Only an explicit false in `connectable` makes 'github' 'coming-soon'; null or a missing entry
// leaves it 'unconnected'. A stored credential is checked earlier, so it wins over that false.
test.each<[id: string, known: Partial<Connections>, state: ReturnType<typeof toolState>]>([
  ['wikipedia', { providers: null }, 'built-in'],
  ['airtable', { providers: null }, 'unknown'],
  ['airtable', { connectable: { airtable: false } }, 'unconnected'],
  ['github', {}, 'unconnected'],
  ['github', { connectable: { github: true } }, 'unconnected'],
  ['github', { connectable: { github: false } }, 'coming-soon'],
  ['github', { providers: ['github'], connectable: { github: false } }, 'connected'],
  ['github', { providers: ['github'], expired: ['github'] }, 'expired'],
  ['github', { expired: ['github'] }, 'unconnected'],
  ['reddit-search', { providers: ['firecrawl'] }, 'connected'],
  ['gmail', signedIn(), 'unconnected'],
  ['google-calendar', signedIn(), 'connected'],
  ['google-calendar', signedIn({ expired: true }), 'expired'],
  ['google-calendar', signedIn({ refused: ['calendar'] }), 'expired'],
  ['google-calendar', signedIn({ signedIn: false }), 'unconnected'],
])('%s with %j is %s', (id, known, state) => {
  expect(toolState(TOOLS.find((tool) => tool.id === id)!, { ...KNOWN, ...known })).toBe(state)
})

// `filter` keeps the catalogue's order and `toEqual` compares order, so moving these entries in
// `TOOLS` fails the test.
test('one credential connects all tools that share it', () => {
  const connected = TOOLS.filter((tool) => isConnected(tool, { ...KNOWN, providers: ['firecrawl'] }))
  expect(connected.map(({ id }) => id)).toEqual(['tech-radar-search', 'firecrawl', 'reddit-search'])
})

test('a tool that needs no connection is only there if the local service has it, or if it is a part of Ombrel', () => {
  const isThere = (id: string, skills: string[]) => isInstalled(TOOLS.find((tool) => tool.id === id)!, skills)
  expect(isThere('wikipedia', [])).toBe(false)
  expect(isThere('wikipedia', ['wikipedia'])).toBe(true)
  expect(['wiki', 'airtable', 'gmail'].every((id) => isThere(id, []))).toBe(true)
})
