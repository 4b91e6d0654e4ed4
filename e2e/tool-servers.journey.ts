// The user's own tool servers, in the settings: adding, testing, changing, signing in, removing.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { OFFICE_COMMAND, startToolServers, type ToolServers } from '../stand-ins/tool-servers.ts'
import { ombrel, useOmbrel } from './journey.ts'

useOmbrel()

let servers: ToolServers
beforeAll(async () => {
  servers = await startToolServers()
})
afterAll(() => servers.close())

const card = () => ombrel.window().getByRole('region', { name: 'MCP servers' })
const button = (name: string) => card().getByRole('button', { name, exact: true })
const field = (name: string) => card().getByRole('textbox', { name, exact: true })

test('a server that runs by command is added, keeps its key when it is edited, and is removed', async () => {
  await ombrel.goTo('Settings')
  await button('Add a server').click()
  await field('Name').fill('Office 办公室')
  await field('Command').fill(`FLOOR="2 nd" '${OFFICE_COMMAND}'`)
  await field('Keys the command needs').fill('OFFICE_KEY=harbour-1234')
  await ombrel.goTo('Knowledge')
  await ombrel.goTo('Settings')
  await button('Add and test').click()
  await card().getByText('Connected · 2 tools: list_rooms, book_room').waitFor()

  await button('Edit: Office 办公室').click()
  const keys = field('Keys the command needs')
  const shown = await keys.inputValue()
  expect(shown.split('\n').sort()).toEqual(['FLOOR=••••••••', 'OFFICE_KEY=••••••••'])
  await keys.fill(`${shown}x`)
  await button('Save and test').click()
  await card().getByText('Leave the dots of a saved value as they are').waitFor()
  await keys.fill(shown)
  await field('Name').fill('Rooms')
  await button('Save and test').click()
  await card().getByText('Connected · 2 tools').waitFor()
  await button('Edit: Rooms').waitFor()
  expect(readFileSync(join(ombrel.home, '.ombrel/bot/mcp-servers.json'), 'utf8')).not.toContain(
    'harbour-1234',
  )

  await card().getByRole('switch', { name: 'Use Rooms' }).click()
  await card().getByText('off', { exact: true }).waitFor()
  await button('Remove: Rooms').dblclick()
  await button('Keep').waitFor()
  await button('Yes, remove').click()
  await card().getByText('No servers yet.').waitFor()
})

test('a server with a sign-in opens the browser for it, and a cancelled sign-in can be begun again', async () => {
  await ombrel.goTo('Settings')
  await button('Add a server').click()
  await field('Name').fill('Rooms')
  await field('Server address').fill(`${servers.url}/signed-in/mcp`)
  await ombrel.page.keyboard.press('Enter')
  const signIn = button('Sign in: Rooms')
  await signIn.waitFor()
  // The form took the keyboard's focus with it.
  await ombrel.window().locator('button:focus').waitFor()
  const first = await ombrel.openPage(() => signIn.click())
  await card().getByText('Waiting for you to finish signing in').waitFor()
  await button('Cancel').click()
  await card().getByText('Sign-in to Rooms was not finished.').waitFor()
  await first.close()

  const page = await ombrel.openPage(() => signIn.click())
  await page.getByRole('link', { name: 'Allow' }).click()
  await card().getByText('Connected · 2 tools').waitFor()
  await page.close()
  await button('Sign out: Rooms').click()
  await signIn.waitFor()
  await button('Remove: Rooms').click()
  await button('Yes, remove').click()
  await card().getByText('No servers yet.').waitFor()
})
