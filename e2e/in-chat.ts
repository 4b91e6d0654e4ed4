// What the journeys do in the chat of the main window.

import type { Locator } from 'playwright-core'
import { ombrel } from './journey.ts'

/** The rows of the chat with a text. */
export function row(text: string | RegExp): Locator {
  return ombrel.window().getByRole('listitem').filter({ hasText: text })
}

export async function say(text: string): Promise<void> {
  await ombrel.window().getByRole('textbox', { name: 'Message' }).fill(text)
  await ombrel.page.keyboard.press('Enter')
}
