// Runs one application for all tests of a journey, and does what journeys often do in its main window.

import type { FrameLocator, Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, vi } from 'vitest'
import { writeData } from '../src/testing/stored-meeting.ts'
import { type Ombrel, type Options, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

/** The application that `useOmbrel` has started. */
export let ombrel: Ombrel

const PAUSE_ROUTINES = `ombrel.bot.schedules().then((routines) =>
  Promise.all(routines.map(({ id }) => ombrel.bot.scheduleToggle(id, false))))`

/** Returns the requests to the hosted services, such as the model, that contain a text. */
export async function requestsWith(text: string): Promise<string[]> {
  const requests = await ombrel.gateway.asked('/v1/')
  return requests.map(({ body }) => body).filter((body) => body.includes(text))
}

/** Starts the application before the first test and signs a user in. Recordings are silent unless `conversation` names one. */
export function useOmbrel(options?: Options): void {
  beforeAll(async () => {
    ombrel = await startOmbrel({ conversation: 'none', ...options })
    await signIn(ombrel)
    // Otherwise the first weekly digest, or the morning brief at half past nine, would come in the middle of a test.
    writeData('bot/digest.json', { lastDigestAt: Date.now() })
    const pause = () => main().locator('body').evaluate(PAUSE_ROUTINES)
    await vi.waitFor(async () => expect(await pause()).not.toEqual([]))
  })
  afterAll(() => ombrel?.close())
}

export const main = (): FrameLocator => ombrel.window()

export function button(name: string | RegExp): Locator {
  return main().getByRole('button', { name, exact: true })
}

/** The rows of a list, or of the chat, with a text. */
export function row(text: string | RegExp): Locator {
  return main().getByRole('listitem').filter({ hasText: text })
}

/** Sends a message in the chat, which must be open. */
export async function say(text: string): Promise<void> {
  await main().getByRole('textbox', { name: 'Message' }).fill(text)
  await ombrel.page.keyboard.press('Enter')
}
