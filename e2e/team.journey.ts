// Two people in a team: Maya creates it, Jonas joins with the link in an email, and Maya makes him an admin and leaves.

import { expect, test } from 'vitest'
import { MAYA, tokenOf } from '../stand-ins/testing.ts'
import { ombrel, useOmbrel } from './journey.ts'
import { signInAgain } from './signing-in.ts'

/**
 * Takes two people through the life of two teams on one Ombrel, where one person is signed in at a
 * time. logOut() and signInAgain() change who that is, while elsewhere() sends requests for Jonas
 * straight to the gateway, so that he can act while Maya is at the screen. The tests depend on
 * their order: the first leaves Jonas signed in as a member of Northpine, the second makes him its
 * admin and takes Maya out, and the third needs her without a team to create another.
 */
const JONAS = { name: 'Jonas Weber', email: 'jonas@company.example' }

useOmbrel()

/**
 * `exact` keeps out other regions whose names merely contain "Team".
 */
const teamCard = () => ombrel.window().getByRole('region', { name: 'Team', exact: true })
const card = (name: string) => ombrel.window().getByRole('region', { name, exact: true })

async function logOut() {
  await ombrel.window().getByRole('button', { name: 'Account menu' }).click()
  await ombrel.window().getByRole('menuitem', { name: 'Log out' }).click()
}

/** Sends a request as Jonas, as if he used another machine. */
async function elsewhere(path: string, fields: object = {}) {
  const headers = { Authorization: `Bearer ${tokenOf(JONAS)}` }
  const body = JSON.stringify(fields)
  const { ok } = await fetch(`${ombrel.gateway.url}/v1/org${path}`, { method: 'POST', headers, body })
  // A refused request fails the test here, and not later at a screen that waits in vain.
  expect(ok).toBe(true)
}

async function createTeam(name: string) {
  await ombrel.goTo('Settings')
  await teamCard().getByRole('button', { name: 'Create a team' }).click()
  // No field is chosen first, so the one for the name must have the focus as soon as the button is
  // clicked.
  await ombrel.page.keyboard.type(name)
  await ombrel.page.keyboard.press('Enter')
  await ombrel.window().getByRole('heading', { name }).waitFor()
}

test('an invited person joins with the link in the email, after Ombrel has shown them which team it is', async () => {
  await createTeam('Northpine')
  await card('Invite people').getByLabel('Email addresses').fill(JONAS.email)
  await ombrel.page.keyboard.press('Enter')
  await card('Invited, not yet joined').getByText(JONAS.email).waitFor()

  const mail = await ombrel.page.context().newPage()
  await mail.goto(`${ombrel.gateway.url}/mail`)
  await mail.getByRole('link', { name: /invites you to Northpine/ }).click()
  // The address is read and not opened, because Jonas pastes it into Ombrel himself.
  const link = await mail.getByRole('link', { name: 'Join Northpine' }).getAttribute('href')
  await mail.close()

  await logOut()
  await signInAgain(ombrel, JONAS)
  await ombrel.goTo('Settings')
  await teamCard().getByRole('button', { name: 'I have an invite link' }).click()
  await teamCard().getByLabel('Invite link').fill(link!)
  await teamCard().getByRole('button', { name: 'Continue' }).click()
  // The name of the team comes before the button that joins it, so Jonas can still turn back here.
  await teamCard().getByText('Join Northpine?').waitFor()
  await teamCard().getByRole('button', { name: 'Join Northpine' }).click()
  await teamCard().getByText(`ask an admin — ${MAYA.email}`).waitFor()
  // count() doesn't wait, so the text for a plain member has to be there first. Otherwise the
  // button could be missing just because the screen is still loading.
  expect(await ombrel.window().getByRole('button', { name: 'Admin', exact: true }).count()).toBe(0)
})

test('an admin makes somebody else an admin and leaves the team, which careless double clicks cannot do', async () => {
  const main = ombrel.window()
  await logOut()
  await signInAgain(ombrel, MAYA)
  await ombrel.goTo('Settings')
  // Maya is the only admin at this point. After she has made Jonas one, the question about leaving
  // no longer mentions that.
  await main.getByText('You also lose your place in Northpine, which then has no admin').waitFor()
  await ombrel.goTo('Admin')
  await card('Members').getByText('1–2 of 2').waitFor()
  await card('Members').getByLabel(`Role of ${JONAS.email}`).click()
  await main.getByRole('option', { name: 'Admin' }).click()
  const leave = main.getByRole('button', { name: 'Leave the team…' })
  await leave.click()
  await leave.waitFor({ state: 'hidden' })
  // Clicks once more at the same place, where another button may be now.
  await ombrel.page.mouse.down()
  await ombrel.page.mouse.up()
  await leave.dblclick()
  await main.getByText('You lose your place in Northpine. Your files stay.').waitFor()
  await main.getByRole('button', { name: 'Yes, leave' }).click()
  await teamCard().getByRole('button', { name: 'Create a team' }).waitFor()
})

test('when the last member leaves, the team is closed, and they are told so before', async () => {
  const main = ombrel.window()
  await createTeam('Fir')
  const link = await card('Invite people').getByText('/join?token=').innerText()
  // Jonas is still in Northpine from the tests before, so he leaves it before he joins Fir with
  // the token from the link.
  await elsewhere('/leave')
  await elsewhere('/join', { token: new URL(link).searchParams.get('token') })
  // Going to Settings and back opens Admin anew, now with Jonas among the members.
  await ombrel.goTo('Settings')
  await ombrel.goTo('Admin')
  await card('Members').getByText('1–2 of 2').waitFor()
  // Jonas leaves while Maya's screen still counts two members. Her attempt to leave then doesn't
  // go through as confirmed: she learns first that this would close the team, and has to confirm
  // that separately.
  await elsewhere('/leave')
  await main.getByRole('button', { name: 'Leave the team…' }).click()
  await main.getByRole('button', { name: 'Yes, leave' }).click()
  await main.getByText('Everybody else has left Fir. It closes when you leave.').waitFor()
  await main.getByRole('button', { name: 'Close the team…' }).dblclick()
  await main.getByText('This closes Fir. Your files stay.').waitFor()
  await main.getByRole('button', { name: 'Yes, close it' }).click()
  await teamCard().getByRole('button', { name: 'Create a team' }).waitFor()
  // Without a team there is nothing to administer, so the button for it goes away too.
  await main.getByRole('button', { name: 'Admin', exact: true }).waitFor({ state: 'hidden' })
})
