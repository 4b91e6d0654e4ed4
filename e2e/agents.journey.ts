// Coding agents at work: what the user sees of them, and what becomes of their work when Ombrel ends meanwhile.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tellAgent } from '../stand-ins/testing.ts'
import { ombrel, useOmbrel } from './journey.ts'

useOmbrel()

const row = (text: string | RegExp) => ombrel.window().getByRole('listitem').filter({ hasText: text })

async function ask(text: string): Promise<void> {
  await ombrel.goTo('Chat')
  await ombrel.window().getByRole('textbox', { name: 'Message' }).fill(text)
  await ombrel.page.keyboard.press('Enter')
}

test('a task that Ombrel’s end has interrupted is run once more, and its card says so', async () => {
  tellAgent('codex', { script: 'touch "$HOME/begun"; sleep 600' })
  await ask('@codex what is in the news?')
  await vi.waitFor(() => expect(existsSync(join(ombrel.home, 'begun'))).toBe(true), 30_000)
  await ombrel.crash()
  tellAgent('codex', { answer: 'Rain all day.' })
  await ombrel.start()
  await ombrel.goTo('Chat')
  await row('Interrupted when the app quit.').waitFor()
  await row('That task was interrupted by a restart — running it again').waitFor()
  await row('Rain all day.').waitFor()
  await ombrel.quit()
  await ombrel.start()
  await ombrel.goTo('Chat')
  await row('Rain all day.').waitFor()
  expect(await row(/interrupted by a restart/).count()).toBe(1)
})
