// The basics: signing in, the onboarding, the menu bar, a lost local service, and a second account.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { makeMeetings } from '../scripts/bench/make-meetings.ts'
import { MAYA, setPermissions } from '../stand-ins/testing.ts'
import { type Ombrel, startOmbrel } from './ombrel.ts'
import { signInAgain, signInAs } from './signing-in.ts'

/**
 * One Ombrel serves all tests of this file, and each goes on where the one before has stopped: the
 * first leaves the sign-in screen, the second signs in, and the others need that account.
 */
let ombrel: Ombrel

beforeAll(async () => {
  ombrel = await startOmbrel()
})
// When the start has failed, the variable is still empty, and the question mark keeps a second
// error from hiding the first.
afterAll(() => ombrel?.close())

test('after closing the browser tab of a sign-in, the user can start another one', async () => {
  const main = ombrel.window()
  const openTab = async (name: string) => {
    // The click is handed over as a function, so that openPage can watch for the new tab while it
    // happens. The field "Name" shows that the page has loaded before it is closed.
    const tab = await ombrel.openPage(() => main.getByRole('button', { name }).click())
    await tab.getByLabel('Name').waitFor()
    await tab.close()
  }
  await openTab('Sign in with browser')
  await openTab('Try again')
  await main.getByText('Opening your browser to sign in').waitFor()
  // Shows the button "Sign in with browser" again, for the next test.
  await ombrel.page.reload()
})

test('a new user signs in and allows the microphone, and is still signed in after a restart', async () => {
  const main = ombrel.window()
  // This is set before the sign-in, because the onboarding asks for the microphone right after it.
  setPermissions({ mic: 'denied', screen: 'granted', audio: 'granted' })
  await signInAs(ombrel, MAYA)
  await main.getByText('Turn on Ombrel under Microphone.').waitFor()
  // The drawing beside it shows the macOS settings, since macOS asks only once and the user has refused.
  await main.getByRole('heading', { name: 'Turn on "Ombrel".' }).waitFor()
  await main.getByRole('button', { name: 'Continue', disabled: true }).waitFor()

  // Nothing is clicked between this change and the enabled button, so the screen has to notice the
  // new permission by itself.
  setPermissions({ mic: 'granted', screen: 'denied', audio: 'granted' })
  await main.getByRole('button', { name: 'Continue', disabled: false }).waitFor()
  await main.getByRole('button', { name: 'Later' }).press('Enter')
  await main.getByText('Ready for your first meeting').waitFor()
  // The selector demands that "Continue" already has the focus. Someone who uses the keyboard can
  // thus go on with Enter alone.
  await main.locator('button:focus', { hasText: 'Continue' }).press('Enter')
  // All three permissions stay granted for the rest of the file, whose last test takes a picture
  // of the screen and records a meeting.
  setPermissions({ mic: 'granted', screen: 'granted', audio: 'granted' })
  await main.getByText(MAYA.email).first().waitFor()

  await ombrel.quit()
  await ombrel.start()
  await main.getByText(MAYA.email).first().waitFor()
  // This line needs the local service, which starts after the window.
  await main.getByText('This month:').waitFor()
})

test('the current view is easy to recognise in the sidebar, in light and dark mode', async () => {
  // The two points compared below lie at half the height of the entry, 4 pixels inside and 4
  // pixels outside its left edge. They show whether its background stands out from the sidebar.
  const entry = (await ombrel.window().locator('nav [aria-current]').boundingBox())!
  const y = entry.y + entry.height / 2
  for (const colorScheme of ['light', 'dark'] as const) {
    await ombrel.page.emulateMedia({ colorScheme })
    const contrast = () => contrastBetween([entry.x + 4, y], [entry.x - 4, y])
    // Each attempt takes a new screenshot, so colours that are still changing after the switch get
    // time to settle.
    await vi.waitFor(async () => expect(await contrast()).toBeGreaterThan(1.15))
  }
  // Null ends the emulation, so the tests below don't inherit the dark mode.
  await ombrel.page.emulateMedia({ colorScheme: null })
})

/** Returns the contrast between two points of the screen, from 1 for the same brightness to 21 for black and white. */
async function contrastBetween(...points: [x: number, y: number][]): Promise<number> {
  // The browser is used to decode the picture. Its bytes travel as a list of numbers inside the
  // text of the script, and the points are taken as pixels of the picture, which holds while the
  // page is drawn at a scale of one.
  const picture = JSON.stringify([...(await ombrel.page.screenshot())])
  // Each colour part is brought from 0–255 to 0–1 and raised to 2.2, which turns the stored value
  // into light, and then weighted, green most. The fourth part, the opacity, is dropped.
  const brightness = await ombrel.page.evaluate<number[]>(`(async () => {
    const screen = await createImageBitmap(new Blob([new Uint8Array(${picture})]))
    const canvas = new OffscreenCanvas(screen.width, screen.height).getContext('2d')
    canvas.drawImage(screen, 0, 0)
    return ${JSON.stringify(points)}.map(([x, y]) => {
      const [red, green, blue] = [...canvas.getImageData(x, y, 1, 1).data].map((part) => (part / 255) ** 2.2)
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue
    })
  })()`)
  // White and black give 1.05 / 0.05 = 21, and two equal points give 1. Because the brighter one
  // is divided by the darker one, the order of the points doesn't matter.
  return (Math.max(...brightness) + 0.05) / (Math.min(...brightness) + 0.05)
}

test('the menu-bar icon opens the popover, and Escape or a click elsewhere closes it', async () => {
  const { page } = ombrel
  // This is the frame itself, which tells whether the popover is shown; ombrel.window('popover')
  // is used for what is inside it.
  const popover = page.locator('iframe[data-route="popover"]')
  const icon = page.getByRole('button', { name: 'Ombrel in the menu bar' })
  await icon.click()
  await ombrel.window('popover').getByRole('button', { name: 'Start meeting notes' }).waitFor()
  // While the focus is inside a frame, the outer page reports the frame as its active element. The
  // focus may arrive after the button is visible, hence the retries.
  await vi.waitFor(async () =>
    expect(await page.evaluate('document.activeElement.dataset.route')).toBe('popover'),
  )
  await page.keyboard.press('Escape')
  await popover.waitFor({ state: 'hidden' })

  await icon.press('Enter')
  // The popover takes the focus when it opens, and an earlier Enter would press nothing.
  await ombrel.window('popover').locator('div:focus').waitFor()
  await ombrel.window('popover').getByRole('button', { name: 'Open main window' }).press('Enter')
  await popover.waitFor({ state: 'hidden' })
  // Another Enter must not press the button that was used last.
  await icon.press('Enter')
  await ombrel.window('popover').locator('div:focus').waitFor()
  await page.keyboard.press('Escape')
  await popover.waitFor({ state: 'hidden' })

  await icon.click()
  await ombrel.window('popover').getByRole('button', { name: 'Start meeting notes' }).waitFor()
  // The mouse click below goes to a bare point and waits for no element. The catcher has to be
  // loaded by then, or nothing would notice the click.
  await ombrel.window('catcher').locator('body script').waitFor({ state: 'attached' })
  await page.mouse.click(300, 600)
  await popover.waitFor({ state: 'hidden' })
})

test('when the local service is lost, all windows say so, and one click restarts it', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  const loss = "Ombrel's background service is offline — no meeting can be recorded until it's back."
  const start = (state?: { disabled: boolean }) =>
    main.getByRole('button', { name: 'Start meeting notes', ...state }).first()
  // The dialog is opened before the service stops, so that it has to learn of the loss while it is
  // open.
  await start().click()
  await ombrel.localService().stop()
  const dialog = main.getByRole('dialog')
  await dialog.getByText(loss).waitFor()
  // Without "exact", the name would also match the longer "Start meeting notes".
  await dialog.getByRole('button', { name: 'Start meeting', exact: true, disabled: true }).waitFor()
  await page.keyboard.press('Escape')
  await main.getByText(loss).waitFor()
  // Both locators have to match the same button: it is disabled, and its title gives the reason.
  await start({ disabled: true }).and(main.getByTitle(loss)).waitFor()

  await page.keyboard.press('Control+m')
  await ombrel.window('live').getByText('quit and reopen Ombrel, then try again').waitFor()
  await page.getByRole('button', { name: 'Ombrel in the menu bar' }).click()
  await ombrel.window('popover').getByText(loss).waitFor()
  await page.keyboard.press('Escape')

  // The event goes straight to the button, without a check of what lies above it, so another
  // window in the same page can't get in the way.
  await main.getByRole('button', { name: 'Restart background service' }).dispatchEvent('click')
  await main.getByText(loss).waitFor({ state: 'hidden' })
  // The live window, which could not start a recording without the local service, closes too.
  await page.locator('iframe[data-route="live"]').waitFor({ state: 'hidden' })
  await start({ disabled: false }).waitFor()
})

test('a second account sees none of the first one’s meetings, settings and drafts, which come back with the first account', async () => {
  const main = ombrel.window()
  const openMeetings = () => main.getByRole('button', { name: 'Meetings', exact: true }).click()
  const logOut = async () => {
    await main.getByRole('button', { name: 'Account menu' }).click()
    await main.getByRole('menuitem', { name: 'Log out' }).click()
  }
  const ownName = main.getByRole('textbox', { name: 'Your name in meetings' })
  const teamName = main.getByLabel('Team name')
  /** Opens the form for a new team, which appears later than the other settings because it needs the gateway. */
  const openTeamForm = async () => {
    await ombrel.goTo('Settings')
    await main.getByRole('button', { name: 'Create a team' }).click()
  }
  const typed = async () => [await ownName.inputValue(), await teamName.inputValue()]
  // The meeting is made while the first account is signed in, so it has to belong to that account.
  makeMeetings(ombrel.home, 1)
  await openMeetings()
  await main.getByText('Design sync').waitFor()
  await openTeamForm()
  await ownName.fill('Maya')
  // The name of the new team is only a draft, since the form is not sent.
  await teamName.fill('Northpine')

  await logOut()
  await signInAgain(ombrel, { name: 'Jonas Weber', email: 'jonas@northpine.example' })
  await openMeetings()
  await main.getByText('No meetings yet.').waitFor()
  await openTeamForm()
  // Empty fields show that neither the saved name nor the unsent draft has passed to the second
  // account.
  expect(await typed()).toEqual(['', ''])

  await logOut()
  await signInAgain(ombrel, MAYA)
  await openMeetings()
  await main.getByText('Design sync').waitFor()
  await openTeamForm()
  // Both kinds of text have to come back: the name, which is a setting, and the name of the team,
  // which was never sent.
  expect(await typed()).toEqual(['Maya', 'Northpine'])
})

test('what is recorded after a log-out is with the account again at its next sign-in, and the screens say so', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  await main.getByRole('button', { name: 'Account menu' }).click()
  await main.getByRole('menuitem', { name: 'Log out' }).click()
  const owner = new RegExp(`goes to ${MAYA.email}`)
  await main.getByText(owner).waitFor()
  await page.getByRole('button', { name: 'Ombrel in the menu bar' }).click()
  const popover = ombrel.window('popover')
  await popover.getByText(owner).waitFor()
  await page.keyboard.press('Escape')
  await page.keyboard.press('Control+s')
  await page.getByRole('dialog', { name: 'Picture of the screen' }).waitFor()
  await page.keyboard.press('Enter')
  await ombrel.window('snap').getByRole('button', { name: 'Knowledge' }).click()
  await page.getByText('Saved to Knowledge', { exact: true }).waitFor()

  await page.getByRole('button', { name: 'Ombrel in the menu bar' }).click()
  await popover.getByRole('button', { name: 'Start meeting notes' }).click()
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  // Counting starts at zero, so the line below waits for the ninth row of the transcript.
  const live = ombrel.window('live')
  // Long enough for words that are worth a summary.
  await live.getByRole('log').locator('[data-row]').nth(8).waitFor()
  await live.getByRole('button', { name: 'End', exact: true }).click()
  await live.getByRole('button', { name: 'Save & close' }).click()

  await signInAgain(ombrel, MAYA)
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  // One meeting was made by the test before, and the other was recorded while nobody was signed
  // in.
  await main.getByText('2 total').waitFor()
  // The summary is still missing at first and gets up to a minute to appear after the sign-in.
  await main.getByText('no summary yet').waitFor({ state: 'hidden', timeout: 60_000 })
})
