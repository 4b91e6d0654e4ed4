// A whole call: Ombrel notices and records it, the user sends the notes, and later stops sharing them.

import { test } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

/** Longer than usual: a whole call takes a while, and notes are only sent after four seconds. */
const TIMEOUT_MS = 120_000

// The words and names that the test waits for, such as the eleven depots, belong to this
// conversation. With another one the steps below would find nothing.
useOmbrel({ conversation: '1-harborline-pilot' })

test(
  'a call is noticed and recorded with names and slides; the user asks about it, and shares its notes for a while',
  async () => {
    const main = ombrel.window()
    const live = ombrel.window('live')
    // The call and the mailbox are opened in a second page, so that Ombrel's own page stays open
    // beside them.
    const other = await ombrel.page.context().newPage()
    await main.getByRole('button', { name: 'Meetings', exact: true }).click()
    await main.getByRole('button', { name: 'Link calendar' }).click()
    await main.getByText('Apple Calendar').first().click()
    await main.getByRole('button', { name: 'Join & record' }).first().waitFor()

    await other.goto(`${ombrel.gateway.url}/call`)
    await other.getByRole('button', { name: 'Start a Zoom call' }).click()
    // The button for hanging up shows that the call is running before Ombrel is expected to notice
    // it.
    await other.getByRole('button', { name: 'Hang up' }).waitFor()
    await ombrel.window('banner').getByText('Zoom call detected').waitFor()
    await ombrel.window('banner').getByRole('button', { name: 'Start' }).click()
    await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()

    // The same suggestion is used for the click and for its confirmation. The reminder that it
    // sets is looked for in the to-dos after the call.
    const suggestion = live.getByRole('listitem').filter({ hasText: 'Jonas' })
    await suggestion.getByRole('button', { name: 'Remind me' }).click()
    await suggestion.getByText('Reminder set').waitFor()
    await live.getByText(/^Harborline pilot: scope… · \d/).waitFor()
    await live.getByText('Tomas Berg:').first().waitFor()
    await live
      .getByLabel('Ask Ombrel anything about this meeting')
      .fill('How many depots does Harborline run?')
    await ombrel.page.keyboard.press('Enter')
    // The answer has to name its source: the click leads to the moment in the transcript where the
    // number was said.
    await live.getByTitle('Show this moment in the transcript').first().click()
    await live.getByRole('region', { name: 'Transcript' }).getByText('runs eleven depots').waitFor()
    // The state is part of the search, so this click also proves that the switch was on at first.
    await live.getByRole('switch', { name: 'Read the shared screen', checked: true }).click()
    await live.getByRole('switch', { name: 'Read the shared screen', checked: false }).waitFor()
    await live.getByRole('button', { name: 'End', exact: true }).click()

    const send = live.getByRole('button', { name: 'Send to 2 people' })
    await send.click()
    // The undo has to come within the four seconds before the notes leave. The button for sending
    // then returns, and the same locator finds it again.
    await live.getByRole('button', { name: 'Undo' }).click()
    await send.click()
    await live.getByText(/^Sent to Tomas/).waitFor()
    await live.getByRole('button', { name: 'Save & close' }).click()
    await other.goto(`${ombrel.gateway.url}/mail`)
    await other.getByRole('link', { name: /To tomas.berg/ }).click()
    await other.getByText('Ines Moreau').waitFor()

    await main.getByRole('button', { name: 'To-dos', exact: true }).click()
    await main.getByRole('region', { name: 'Reminders' }).getByText('Jonas').waitFor()
    await main.getByRole('button', { name: 'Meetings', exact: true }).click()
    await main.getByRole('listitem').getByRole('button', { name: 'Harborline pilot' }).last().click()
    await main.getByText('On screen').waitFor()
    await main.getByRole('button', { name: 'Shared (2)' }).click()
    const dialog = main.getByRole('dialog')
    // The two people are those to whom the notes were sent. Each has to vanish from the list
    // before the next is removed.
    for (const person of ['tomas.berg', 'priya.nair']) {
      await dialog.getByRole('button', { name: `More for ${person}` }).click()
      // The menu is looked up in the whole window, because it need not lie inside the dialog that
      // opened it.
      await main.getByRole('menuitem', { name: 'Remove' }).click()
      await dialog.getByText(`${person}@`).waitFor({ state: 'hidden' })
    }
    await ombrel.page.keyboard.press('Escape')
    // "exact" matters here: "Share" alone would also match "Shared (2)", and the test would pass
    // with people still on the list.
    await main.getByRole('button', { name: 'Share', exact: true }).waitFor()
  },
  TIMEOUT_MS,
)
