// Google Workspace: a newcomer connects it from the chat, reads and answers mail, and signs out again.

import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { expect, test, vi } from 'vitest'
import { tellGws } from '../stand-ins/testing.ts'
import { ombrel, row, say, useOmbrel } from './journey.ts'

useOmbrel()

/**
 * The tests sign in with this address and later look for it in the chat, so both have to stay the
 * same.
 */
const MAYA_AT_GOOGLE = 'maya@gmail.example'

const panel = () => ombrel.window().getByRole('region', { name: 'Connect Google Workspace' })
/**
 * A name given as text also matches longer names and ignores case, so several buttons can match.
 * Playwright refuses to click when more than one does, hence `first()`.
 */
const button = (name: string) => panel().getByRole('button', { name }).first()
/**
 * All tests of the journey write into one chat, where earlier rows with the same text remain. The
 * last one is the newest.
 */
const lastRow = (text: string) => row(text).last()

/** Clicks something that opens a page of Google in the browser. */
async function openPage(click: () => Promise<void>): Promise<Page> {
  const page = await ombrel.openPage(click)
  await page.waitForLoadState()
  return page
}

/**
 * Serves the steps where it is enough that the user has opened the page, so nothing is filled in
 * there.
 */
async function visit(name: string): Promise<void> {
  const page = await openPage(() => button(name).click())
  await page.close()
}

/**
 * Expects Google's page with the account field. It is closed after "Signed in" has appeared, as
 * closing it earlier could cut the sign-in short.
 */
async function agree(page: Page): Promise<void> {
  await page.getByLabel('Google account').fill(MAYA_AT_GOOGLE)
  await page.getByRole('button', { name: 'Allow' }).click()
  await page.getByRole('heading', { name: 'Signed in' }).waitFor()
  await page.close()
}

async function downloadClient(page: Page, folder: string): Promise<void> {
  // The wait for the download has to begin before the click. In the other order, the event could
  // fire while nobody listens, and the wait would run into its timeout.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Create and download JSON' }).click(),
  ])
  await page.close()
  // The download belongs to the browser context and not to the page, so it can still be saved
  // after the page is closed. `saveAs` waits until it is complete.
  await download.saveAs(join(folder, download.suggestedFilename()))
}

/** Returns whether the user sees the middle of an element. */
const isSeen = (locator: Locator) =>
  locator.evaluate((element) => {
    // With x = 100 and a width of 40, the point tested is at 120. If something else covers it,
    // `elementFromPoint` returns that element, and outside the visible area it returns null.
    // `contains` is false for both, but true for the element itself and for what it contains.
    const { x, y, width, height } = element.getBoundingClientRect()
    return element.contains(element.ownerDocument.elementFromPoint(x + width / 2, y + height / 2))
  })

test('who asks for their mail is led to the way that includes it, also in the lowest window and with the keyboard alone', async () => {
  // The window is shared with the tests that follow, so the last line of this test sets the larger
  // size again.
  await ombrel.page.setViewportSize({ width: 920, height: 600 })
  await ombrel.goTo('Chat')
  await say('Do I have unread mail?')
  await ombrel.window().getByRole('button', { name: 'Set up Gmail' }).press('Enter')
  await button('Open the project page').waitFor()
  const answer = ombrel.window().getByText('The panel below leads you through it')
  await answer.waitFor()
  // Button and answer must be in view together, since scrolling to one could push the other out.
  // The check is repeated until the layout has settled.
  await vi.waitFor(async () =>
    expect([await isSeen(button('Open the project page')), await isSeen(answer)]).toEqual([true, true]),
  )

  const page = await openPage(() => button('Open the project page').press('Enter'))
  await page.close()
  // Without the short timeout, a moment in which nothing in the panel has the focus would hold up
  // the call for long, instead of letting `vi.waitFor` try again.
  const focused = () => panel().locator(':focus').innerText({ timeout: 1000 })
  // After the page was opened, the focus has to be on "Done". Enter there finishes the step, and
  // the focus must move on to the first button of the next one, which is checked but not pressed.
  for (const next of ['Done', 'Open the consent screen']) {
    await vi.waitFor(async () => expect(await focused()).toBe(next))
    if (next === 'Done') await ombrel.page.keyboard.press('Enter')
  }
  // The next test starts with the project page again, so the finished step is reopened before the
  // panel is closed.
  await button('Redo').click()
  await button('Stop for now').click()
  await panel().waitFor({ state: 'detached' })
  await ombrel.page.setViewportSize({ width: 1440, height: 900 })
})

test('a newcomer connects Gmail with a project of their own, across a restart', async () => {
  const downloads = join(ombrel.home, 'Downloads')
  mkdirSync(downloads)
  await ombrel.goTo('Chat')
  await say('Connect my Google account')
  await ombrel.window().getByRole('button', { name: 'Set up Google Workspace' }).click()
  await panel()
    .getByRole('radio', { name: /^Advanced/ })
    .click()
  await visit('Open the project page')
  await button('Done').click()
  for (const name of ['consent screen', 'Branding page', 'Audience page']) await visit(`Open the ${name}`)
  await button('Done').click()

  // The client page is opened while Ombrel runs, but its file is downloaded after Ombrel has quit.
  // So the file lands in Downloads unwatched, and the panel has to find it after the start.
  const clientPage = await openPage(() => button('Open the client page').click())
  await panel().getByText('Watching Downloads…').waitFor()
  await ombrel.quit()
  await downloadClient(clientPage, downloads)
  await ombrel.start()
  await ombrel.goTo('Chat')

  // The step with the client opens again, and waits for another one.
  tellGws({ fault: 'rejected client' })
  // Google's page still says "Signed in" here, so `agree` succeeds. The rejection shows up in the
  // panel alone.
  await agree(await openPage(() => button('Sign in with Google').click()))
  await panel().getByText('Google rejected the client JSON').waitFor()
  await panel().getByText('Watching Downloads…').waitFor()
  // The fault is taken back before the second client arrives, because the sign-ins from here on
  // must not fail for that reason.
  tellGws()
  await downloadClient(await openPage(() => button('Open the client page').click()), downloads)

  // The tool doesn't tell that the user has cancelled on Google's page.
  const refused = await openPage(() => button('Sign in with Google').click())
  await refused.getByRole('button', { name: 'Cancel' }).click()
  await refused.close()
  await panel().getByText('cancelled on Google').waitFor()
  // The panel still waits for the sign-in that was refused in the browser. It has to be ended here
  // before a new one can be started.
  await button('Cancel this sign-in').click()

  await agree(await openPage(() => button('Sign in with Google').click()))
  // The sidebar shows only what works.
  const tile = ombrel.window().getByTitle(/^Google Calendar · .*Gmail/)
  // The button shows that the sign-in is through. Without this wait, a tile that has not appeared
  // yet would pass for one that is rightly missing.
  await button('Enable Gmail').waitFor()
  await tile.waitFor({ state: 'detached' })
  for (const service of ['Gmail', 'Calendar', 'Drive', 'Docs', 'Sheets']) {
    const page = await openPage(() => button(`Enable ${service}`).click())
    await page.getByRole('button', { name: 'Enable' }).click()
    await page.getByRole('heading', { name: 'Turned on' }).waitFor()
    await page.close()
  }
  // The services were turned on in the browser. After this check the tile, which was missing until
  // now, has to appear.
  await button('Check').click()
  await tile.waitFor()
  await button('Finish').click()
  await panel().waitFor({ state: 'detached' })
})

test('an answer to an unread mail is only sent after the user has seen it', async () => {
  await say('Do I have unread mail?')
  await lastRow('could you tell me by tomorrow').waitFor()
  await say('Answer Ines that Saturday is fine')
  // The draft has to stand in the same row as the question, so that the user agrees to a text they
  // can read. The button "Reply to an email" gives the consent, and the mail goes out after that.
  const question = lastRow('Needs your OK')
  await question.getByText('Saturday is fine').first().waitFor()
  await ombrel.window().getByRole('button', { name: 'Reply to an email' }).click()
  await lastRow('The mail is sent.').waitFor()
})

test('when Google no longer accepts the sign-in, the chat offers to renew it', async () => {
  tellGws({ fault: 'expired' })
  await say('Do I have unread mail?')
  const reconnect = ombrel.window().getByRole('button', { name: 'Reconnect Google' })
  await agree(await openPage(() => reconnect.click()))
  await lastRow(`Signed in to Google as ${MAYA_AT_GOOGLE}`).waitFor()
  await say('Do I have unread mail?')
  await lastRow('could you tell me by tomorrow').waitFor()
})

// This test comes last because the ones before it need the connection. Signing out leaves the rest
// of the set-up in place, so Settings reports just the sign-in as open.
test('the assistant signs out of Google when the user asks for it', async () => {
  await say('Disconnect Google')
  await lastRow('You are signed out of Google.').waitFor()
  await ombrel.goTo('Settings')
  await ombrel.window().getByText('the sign-in step is still to do').waitFor()
  expect(await ombrel.window().getByRole('button', { name: 'Continue in Chat' }).isEnabled()).toBe(true)
})
