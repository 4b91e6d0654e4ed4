// The dialog Tools & Agents: connecting an outside tool by its key or in the browser, and disconnecting it.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { button, main, ombrel, say, useOmbrel } from './journey.ts'

useOmbrel()

const card = (name: string) =>
  main()
    .getByRole('listitem')
    .filter({ has: main().getByRole('heading', { name, exact: true }) })

async function openTools() {
  await main().getByRole('button', { name: 'Account menu' }).click()
  await main().getByRole('menuitem', { name: 'Tools & agents' }).click()
}

test('a key goes to the vault alone, connects the tool, and can be replaced and forgotten', async () => {
  const { page } = ombrel
  await openTools()
  await main().getByRole('textbox', { name: 'Search tools' }).fill('jira')
  await button('Connect Jira').click()
  await main().getByLabel('Atlassian Site Domain').fill('northpine')
  await main().getByLabel('Atlassian Email').fill('maya@northpine.example')
  await main().getByLabel('API Token').fill('秘密-token-4711')
  await page.keyboard.press('Enter')
  await button('Jira: Connected').click()
  await main().getByRole('menuitem', { name: 'Replace key' }).click()
  expect(await main().getByLabel('API Token').inputValue()).toBe('')
  await page.keyboard.press('Escape')

  await button('Jira: Connected').click()
  await main().getByRole('menuitem', { name: 'Disconnect…' }).click()
  await page.keyboard.press('Enter')
  await button('Jira: Connected').click()
  await main().getByRole('menuitem', { name: 'Disconnect…' }).click()
  await button('Disconnect').click()
  await button('Connect Jira').waitFor()
  expect(readFileSync(join(ombrel.home, '.ombrel/logs/main.log'), 'utf8')).not.toContain('4711')
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('4711')

  // The first press clears the search, the second closes the dialog.
  await main().getByRole('textbox', { name: 'Search tools' }).press('Escape')
  await button('Connect Airtable').waitFor()
  await page.keyboard.press('Escape')
  await button('Connect Airtable').waitFor({ state: 'detached' })
})

test('a tool with a sign-in is connected in the browser, and its skill can be kept from the assistant', async () => {
  await openTools()
  // The cards have their switches once the skills are known. One that is on would say that the assistant can already use the tool.
  await main().locator('html').evaluate('ombrel.tools.skills()')
  expect(await card('Notion').getByRole('switch').count()).toBe(0)
  const refused = await ombrel.openPage(() => button('Connect Notion').click())
  await card('Notion').getByText('In your browser…').waitFor()
  await refused.getByRole('button', { name: 'Cancel' }).click()
  await card('Notion').getByText('In your browser…').waitFor({ state: 'detached' })
  await refused.close()
  const site = await ombrel.openPage(() => button('Connect Notion').click())
  await site.getByRole('button', { name: 'Allow' }).click()
  await button('Notion: Connected').waitFor()
  await site.close()
  await main().getByRole('radio', { name: 'Connected (1)' }).click()
  await card('Airtable').waitFor({ state: 'detached' })
  await card('Notion').getByRole('switch').click()
  await button('Close').click()
  await openTools()
  await main().getByRole('switch', { name: 'Notion on or off', checked: false }).waitFor()
  await button('Close').click()
})

test('a suggestion in the chat leads to the key of the tool, once', async () => {
  await ombrel.gateway.say(
    "Airtable isn't connected yet.\n\n>>> [connect:airtable] Connect Airtable",
    'my Airtable?',
  )
  await ombrel.goTo('Chat')
  await say('What is in my Airtable?')
  await button('Connect Airtable').click()
  await main().getByLabel('API Key').fill('pat-1')
  await button('Save & Connect').click()
  await button('Airtable: Connected').click()
  await main().getByRole('menuitem', { name: 'Disconnect…' }).click()
  await button('Disconnect').click()
  await button('Connect Airtable').waitFor()
  expect(await main().getByLabel('API Key').count()).toBe(0)
})

test('while the vault can’t be asked, no tool is said to be disconnected', async () => {
  const outage = { path: '/functions/v1/credential-vault', does: 'reset', times: 0 } as const
  await ombrel.page.reload()
  await openTools()
  await button('Notion: Connected').waitFor()
  await ombrel.gateway.next(outage)
  await button('Connect Airtable').click()
  await main().getByLabel('API Key').fill('pat-1')
  await button('Save & Connect').click()
  await main().getByRole('alert').filter({ hasText: "Couldn't reach Ombrel" }).waitFor()
  await ombrel.page.keyboard.press('Escape')
  await button('Notion: Connected').waitFor()
  await ombrel.page.keyboard.press('Escape')
  await main().getByTitle('Notion', { exact: true }).waitFor()

  await ombrel.page.reload()
  await openTools()
  await main().getByText("Couldn't check which tools are connected.").waitFor()
  expect(await button('Connect Airtable').count()).toBe(0)
  await ombrel.gateway.reset()
  await button('Try again').click()
  await button('Notion: Connected').waitFor()
  await main().getByText("Couldn't check").waitFor({ state: 'detached' })
})

test('a tool without a picture here shows that of its site, and nobody learns there which tools are connected', async () => {
  const asked = new Set<string>()
  const body = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><rect width="1" height="1"/></svg>'
  await ombrel.page.route('https://www.google.com/s2/favicons?**', (route) => {
    const site = new URL(route.request().url()).searchParams.get('domain')!
    asked.add(site)
    return site === 'attio.com' ? route.fulfill({ contentType: 'image/svg+xml', body }) : route.abort()
  })
  await ombrel.page.reload()
  await openTools()
  await card('Attio').getByRole('img', { name: 'Attio' }).waitFor()
  await card('Twilio').getByText('T', { exact: true }).waitFor()
  await button('Connect Attio').click()
  await main().getByLabel('Token').fill('key-1')
  await button('Save & Connect').click()
  await button('Attio: Connected').waitFor()
  const all = asked.size
  asked.clear()
  await ombrel.page.reload()
  await main().getByTitle('Attio').getByRole('img', { name: 'Attio' }).waitFor()
  await expect.poll(() => asked.size).toBe(all)
})
