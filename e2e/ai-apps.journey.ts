// Ombrel's tools in other AI applications: the offer to connect them, their tab in Tools & Agents, and a hand-off to one of them.

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { button, main, ombrel, useOmbrel } from './journey.ts'

const CURSOR = '.cursor/mcp.json'
const CODEX = '.codex/config.toml'
const FILES = {
  [CURSOR]: '{\n\t// 我的\n\t"mcpServers": { "x": { "command": "x" }, },\n}\r\n',
  [CODEX]: '# Mine\nmodel = "o3"',
}

useOmbrel()
beforeAll(async () => {
  for (const [path, text] of Object.entries(FILES)) {
    mkdirSync(dirname(join(ombrel.home, path)))
    writeFileSync(join(ombrel.home, path), text)
  }
  mkdirSync(join(ombrel.home, '.grok'))
  // The offer may have been left out already, since nothing was installed.
  await ombrel.page.evaluate(() => localStorage.removeItem('ombrel.mcpConnectPrompted'))
  await ombrel.page.reload()
})

const read = (path: string) => readFileSync(join(ombrel.home, path), 'utf8')

async function openAgents() {
  await main().getByRole('button', { name: 'Account menu' }).click()
  await main().getByRole('menuitem', { name: 'Tools & agents' }).click()
  await main().getByRole('radio', { name: 'Agents' }).click()
}

async function openHandoff() {
  const handoff = { meetingId: 'a', meetingTitle: 'Pilot', prompt: 'Load the meeting' }
  await main()
    .locator('body')
    .evaluate(`ombrel.win.openHandoff(${JSON.stringify(handoff)})`)
}

test('the offer connects what the user has chosen, once, and knows what was connected while it had to wait', async () => {
  const choice = main().getByRole('checkbox', { name: 'Codex' })
  await choice.waitFor()
  // Whatever leads to another place is no answer to the offer.
  await main().locator('body').evaluate("ombrel.win.openMeeting('a')")
  await choice.waitFor({ state: 'detached' })
  await ombrel.page.reload()
  await choice.waitFor()
  await openHandoff()
  await button('Connect Codex').click()
  await button('Disconnect Codex').waitFor()
  await ombrel.page.keyboard.press('Escape')
  // Nothing is chosen beforehand, because a stand-in serves as the local service.
  await main().getByRole('checkbox', { name: 'Cursor' }).click()
  await ombrel.page.keyboard.press('Enter')
  await button('Done').waitFor()
  await ombrel.page.keyboard.press('Enter')
  await button('Done').waitFor({ state: 'detached' })
  for (const path of [CURSOR, CODEX]) expect(read(path)).toContain('--mcp-stdio')
  expect(await ombrel.page.evaluate(() => localStorage.getItem('ombrel.mcpConnectPrompted'))).toBe('1')
})

test('an application is disconnected and connected again, and its settings keep all their bytes', async () => {
  await openAgents()
  // What was left out of the offer doesn't count as disconnected.
  await main()
    .getByText(/^Detected on this/)
    .waitFor()
  await button('Disconnect Cursor').click()
  await main().getByText('Ombrel will be gone from it.').waitFor()
  expect(read(CURSOR)).toBe(FILES[CURSOR])
  expect(read(CODEX)).toBe(
    `${FILES[CODEX]}\n\n[mcp_servers.ombrel]\ncommand = "${process.cwd()}/stand-ins/ombrel-daemon"\nargs = ["--mcp-stdio"]\n`,
  )
  await button('Disconnect Codex').click()
  await button('Connect Codex').waitFor()
  expect(read(CODEX)).toBe(FILES[CODEX])
  await ombrel.page.keyboard.press('Escape')
})

test('a meeting can be handed to an application as soon as one is connected', async () => {
  await openHandoff()
  await main().getByRole('heading', { name: 'Connect an agent to finish your handoff' }).waitFor()
  await button('Connect Codex').click()
  await button('Finish handoff').click()
  await main().getByText('Starter prompt copied — paste it into a new Codex session.').waitFor()
})
