// With Ombrel's own client, Google lets Ombrel open only the files that the user has handed over. The user does that in
// Google's file picker, which opens in the browser when the assistant needs a file.

import { cpSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { storeGoogleSession } from '../stand-ins/testing.ts'
import { ombrel, row, useOmbrel } from './journey.ts'

useOmbrel()

const LINK = 'https://docs.google.com/document/d/1HarborlinePilotOffer0000001/edit'

/** Signs in with Ombrel's client, as after the set-up. */
function connectGoogle(): void {
  const users = join(ombrel.home, '.ombrel', 'users')
  const folder = join(users, readFileSync(join(users, '.active'), 'utf8').trim(), 'gws')
  mkdirSync(folder, { recursive: true })
  cpSync(
    join(import.meta.dirname, '../stand-ins/resources/google/client.json'),
    join(folder, 'client_secret.json'),
  )
  const about = {
    clientSource: 'bundled',
    services: ['drive', 'docs'],
    connectedAt: new Date().toISOString(),
  }
  writeFileSync(join(folder, 'ombrel.json'), JSON.stringify(about))
  storeGoogleSession(folder, 'maya@gmail.example')
}

/** The model reads the document, and answers with what it says or with why it can't be opened. */
async function ask(): Promise<void> {
  const { gateway } = ombrel
  await gateway.reset()
  const call = {
    name: 'call_skill',
    arguments: JSON.stringify({ skill_id: 'gws', tool_name: 'export_text', arguments: { url: LINK } }),
  }
  const message = {
    role: 'assistant',
    content: null,
    tool_calls: [{ id: 'a', type: 'function', function: call }],
  }
  await gateway.next({
    path: '/v1/',
    having: 'pilot cost',
    json: { choices: [{ message, finish_reason: 'tool_calls' }] },
  })
  await gateway.say('The pilot costs 18,400 euros.', '18,400 euros')
  await gateway.say('I could not open it.', 'without sharing')
  await ombrel.window().getByRole('textbox', { name: 'Message' }).fill(`What does the pilot cost? ${LINK}`)
}

test('the user hands over the document that the assistant needs', async () => {
  connectGoogle()
  await ombrel.goTo('Chat')
  const openPicker = async () => {
    await ask()
    const page = await ombrel.openPage(() => ombrel.page.keyboard.press('Enter'))
    await page.getByRole('dialog').getByText('Harborline pilot offer').waitFor()
    return page
  }

  const refused = await openPicker()
  await refused.getByRole('button', { name: 'Cancel' }).click()
  await refused.getByText("Cancelled — Ombrel won't open the file.").waitFor()
  await row('I could not open it.').waitFor()

  const page = await openPicker()
  expect(await page.content()).not.toContain('ya29.')
  await page.getByRole('button', { name: 'Select' }).click()
  await page.getByText('Done — Ombrel can open the file now.').waitFor()
  await row('The pilot costs 18,400 euros.').waitFor()
})
