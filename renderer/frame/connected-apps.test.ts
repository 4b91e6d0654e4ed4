/*
 * Checks how connectedApps groups the tools of the real catalogue into tiles, so a change to the
 * names or the order there can break these expectations. `shown` reduces each tile to its list of
 * names, and by default has Apple Calendar linked and Google unknown.
 */
import { expect, test, vi } from 'vitest'
import { TOOLS } from '../tools/catalogue.ts'
import { connectedApps } from './connected-apps.ts'

// Elsewhere, the catalogue has no applications of macOS.
vi.hoisted(() => vi.stubGlobal('navigator', { platform: 'MacIntel' }))

type Known = Parameters<typeof connectedApps>[1]

const shown = (providers: string[], google: Known['google'] = null, calendar: Known['calendar'] = 'apple') =>
  connectedApps(TOOLS, { providers, google, calendar }).map((app) => app.names)

test('the applications of macOS share one tile, and Apple Calendar is connected once the user has linked it', () => {
  expect(shown([])).toEqual([['Apple Calendar', 'Apple Reminders']])
  for (const calendar of ['off', 'google', null] as const) {
    expect(shown([], null, calendar)).toEqual([['Apple Reminders']])
  }
})

test('tools with the same credential share one tile, in the order of the catalogue', () => {
  // No tool has the credential "unheard-of", so it adds no tile. Firecrawl is passed first but
  // comes last, because the loop goes through the catalogue and not through the providers.
  expect(shown(['firecrawl', 'notion', 'unheard-of'])).toEqual([
    ['Notion'],
    ['Apple Calendar', 'Apple Reminders'],
    ['Tech Radar Search', 'Firecrawl', 'Reddit Search'],
  ])
})

test('Google comes last, with the services that work', () => {
  const google = { signedIn: true, services: ['gmail', 'calendar'], refused: [] } satisfies Known['google']
  expect(shown([], google).at(-1)).toEqual(['Google Calendar', 'Gmail'])
  expect(shown([], { ...google, refused: ['gmail'] }).at(-1)).toEqual(['Google Calendar'])
  // The one tile that is left is that of macOS.
  expect(shown([], { ...google, refused: ['gmail', 'calendar'] })).toHaveLength(1)
  expect(shown([], { ...google, services: [] })).toHaveLength(1)
  expect(shown([], { ...google, signedIn: false })).toHaveLength(1)
})
