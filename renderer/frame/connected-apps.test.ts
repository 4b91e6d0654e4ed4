import { expect, test } from 'vitest'
import { TOOLS } from '../tools/catalogue.ts'
import { connectedApps } from './connected-apps.ts'

const shown = (providers: string[], google: Parameters<typeof connectedApps>[2] = null) =>
  connectedApps(TOOLS, providers, google).map((app) => app.names)

test('the applications of macOS need no connection and share one tile', () => {
  expect(shown([])).toEqual([['Apple Calendar', 'Apple Reminders']])
})

test('tools with the same credential share one tile, in the order of the catalogue', () => {
  expect(shown(['firecrawl', 'notion', 'unheard-of'])).toEqual([
    ['Notion'],
    ['Apple Calendar', 'Apple Reminders'],
    ['Tech Radar Search', 'Firecrawl', 'Reddit Search'],
  ])
})

test('Google comes last, with the services that are switched on', () => {
  expect(shown([], { signedIn: true, services: ['gmail', 'calendar'] }).at(-1)).toEqual([
    'Google Calendar',
    'Gmail',
  ])
  expect(shown([], { signedIn: true, services: [] })).toHaveLength(1)
  expect(shown([], { signedIn: false, services: ['gmail'] })).toHaveLength(1)
})
