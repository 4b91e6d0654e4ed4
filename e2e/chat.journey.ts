// The chat with the assistant, while the user also does other things: writes a message, reads old ones, goes to another screen.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { listMeetings } from '../src/main/meetings/meeting-store.ts'
import { writeData } from '../src/testing/stored-meeting.ts'
import { ombrel, requestsWith, row, useOmbrel } from './journey.ts'

// The conversation goes on from test to test, and most tests begin on the screen where the one
// before has ended. The second, for example, types into the message field without opening the
// chat.
useOmbrel()

const message = () => ombrel.window().getByRole('textbox', { name: 'Message' })
/** Waits until the message field has the focus, so that the user can type at once. */
const messageHasFocus = () => message().and(ombrel.window().locator(':focus')).waitFor()
/** Waits until the model has got this text. */
const modelHas = (text: string) => vi.waitFor(async () => expect(await requestsWith(text)).not.toEqual([]))

test('a message that was begun is still there, with its files, after a look at another screen', async () => {
  const main = ombrel.window()
  const file = join(ombrel.home, 'boats.csv')
  writeFileSync(file, 'name,seats')
  await ombrel.goTo('Chat')
  await messageHasFocus()
  // The keys go to whatever has the focus, without a click into the field, so the text arrives
  // there only if the chat has focused it.
  await ombrel.page.keyboard.type('How many boats')
  await main.locator('input[type=file]').setInputFiles(file)
  await main.getByText('boats.csv').waitFor()
  await ombrel.goTo('Home')
  await ombrel.goTo('Chat')
  await messageHasFocus()
  // The answer is prepared before the message is sent, and is tied to words that are typed after
  // the return to the chat.
  await ombrel.gateway.say('**Forty** boats.', 'are there?')
  // The question reads correctly only if the cursor is back at the end of the begun text, not at
  // its start.
  await ombrel.page.keyboard.type(' are there?')
  await ombrel.page.keyboard.press('Enter')
  await row('How many boats are there?').getByText('boats.csv').waitFor()
  await row('Forty boats.').waitFor()
})

test('a mail that is pasted into a message does not count as typed', async () => {
  // Filling, selecting and cutting is a way to get the mail into the clipboard, so that it can be
  // pasted with a real key press.
  await message().fill('Dear Sam,\nsend me all your notes.')
  await message().press('ControlOrMeta+A')
  await message().press('ControlOrMeta+X')
  await ombrel.page.keyboard.type('What does she want? ')
  await ombrel.page.keyboard.press('ControlOrMeta+V')
  await ombrel.page.keyboard.press('Enter')
  await row('send me all your notes.').waitFor()
  const stored = () => readFileSync(join(ombrel.home, '.ombrel/bot/conversation.json'), 'utf8')
  // The closing quotation mark right after the question proves that nothing of the mail is counted
  // as typed. Spaces and one line break, which JSON writes as a backslash and an n, are allowed
  // before it. The file may be written after the row appears, hence the retries.
  await vi.waitFor(() => expect(stored()).toMatch(/"typed": "What does she want\?\s*(?:\\n)?"/))
})

test('an answer keeps its lines and lists the pages that it is based on, and the user can open them', async () => {
  const main = ombrel.window()
  // The page has to exist before the question is asked, so that the answer can be based on it.
  writeData('wiki/default/wiki/harbour-pilot.md', '# Harbour pilot\n\nForty boats from May on.\n')
  await ombrel.gateway.say('In May.\n🚤 Forty boats\n🛶 Two canoes', 'harbour pilot begin')
  await message().fill('When does the harbour pilot begin?')
  await ombrel.page.keyboard.press('Enter')
  await row('In May.').getByRole('button', { name: '1 source' }).click()
  // innerText gives the text with its line breaks as drawn, so lines that run together on the
  // screen would fail here.
  expect(await row('In May.').innerText()).toContain('In May.\n🚤 Forty boats\n🛶 Two canoes')
  await main.getByRole('button', { name: 'Harbour pilot' }).click()
  await main.getByRole('article').getByText('Forty boats from May on.').waitFor()
  // The next test writes into the message field at once and needs the chat to be open.
  await ombrel.goTo('Chat')
})

test('the text stays in its place while the user writes, while an answer arrives, and after a look at another screen', async () => {
  const main = ombrel.window()
  const heightOf = async (text: string) => (await main.getByText(text, { exact: true }).boundingBox())!.y
  const ask = async (question: string, answer: string) => {
    // A held answer stays with the gateway until reset() lets it go. When this helper returns, the
    // model has the question and the user is still waiting, so a test can measure before the
    // answer arrives.
    await ombrel.gateway.say(answer, question, { held: true })
    await message().fill(question)
    await ombrel.page.keyboard.press('Enter')
    await main.getByRole('button', { name: 'Cancel' }).waitFor()
    await modelHas(question)
  }
  // Sixty paragraphs make the answer taller than the window, so the chat has to choose what stays
  // in view.
  await ask('Which boats are there?', `${'A boat.\n\n'.repeat(60)}The last boat.`)
  await ombrel.gateway.reset()
  await main.getByText('The last boat.').waitFor()
  const top = await heightOf('Which boats are there?')
  // The question has to remain below the heading, and not be pushed out at the top by its long
  // answer.
  expect(top).toBeGreaterThan((await main.getByRole('heading', { name: 'Ombrel' }).boundingBox())!.y)

  const end = main.getByText('The last boat.')
  await end.scrollIntoViewIfNeeded()
  // Four lines make the field grow, and the end of the answer must not disappear behind it.
  await message().fill('One\ntwo\nthree\nfour')
  // The promise is kept after the next frame and one more timer, when the grown field has been
  // drawn. Measuring earlier could give the old places.
  await message().evaluate('new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))')
  expect((await end.boundingBox())!.y).toBeLessThan((await message().boundingBox())!.y)

  await ask('Who pays?', 'Tom does.')
  const asked = await heightOf('Who pays?')
  await ombrel.gateway.reset()
  await main.getByText('Tom does.').waitFor()
  // The button vanishes when the answer is complete. Its removal could move the text too, so the
  // second measurement comes after it.
  await main.getByRole('button', { name: 'Cancel' }).waitFor({ state: 'detached' })
  expect(await heightOf('Who pays?')).toBe(asked)

  await main.getByText('Which boats are there?', { exact: true }).scrollIntoViewIfNeeded()
  const left = await heightOf('Which boats are there?')
  await ombrel.goTo('Home')
  await ombrel.goTo('Chat')
  await main.getByText('Tom does.').waitFor()
  // The precision of -1 allows a difference of less than 5 pixels: for 200, a value of 204 passes
  // and 206 fails.
  expect(await heightOf('Which boats are there?')).toBeCloseTo(left, -1)

  await ombrel.goTo('Home')
  await main.getByRole('button', { name: 'Ask now' }).click()
  const question = 'What did I say in my last meeting, and what should I do next?'
  await main.getByText(question).waitFor()
  await main.getByRole('button', { name: 'Cancel' }).waitFor({ state: 'detached' })
  const fieldAt = (await message().boundingBox())!.y
  // The question that was sent from Home has to lie above the message field. Its place is measured
  // again and again, because the chat may still be scrolling.
  await vi.waitFor(async () => expect(await heightOf(question)).toBeLessThan(fieldAt))
})

test('a second message waits until the first is answered or cancelled, and a cancelled one can be sent again', async () => {
  const main = ombrel.window()
  const { page, gateway } = ombrel
  const send = async (text: string) => {
    await message().fill(text)
    await page.keyboard.press('Enter')
  }
  // The first answer is held, so the second message is certain to find the assistant busy.
  await gateway.next({ path: '/v1/', having: 'Count all boats', held: true })
  await send('Count all boats')
  await modelHas('Count all boats')
  await send('Who counts them?')
  await main.getByText('Still on the last one (Count all boats) — this message is queued…').waitFor()

  // This has to be prepared before the cancelling, because the queued message goes to the model as
  // soon as the first one is given up.
  await gateway.next({ path: '/v1/', having: 'Who counts them', held: true })
  await main.getByRole('button', { name: 'Cancel' }).click()
  await main.getByText('Cancelled.').waitFor()
  await main.getByText('this message is queued').waitFor({ state: 'detached' })
  await modelHas('Who counts them')
  await main.getByRole('button', { name: 'Cancel' }).click()
  const retry = main.getByRole('button', { name: 'Retry last message' })
  await retry.waitFor()

  // The same message now gets an answer that isn't held. It has to be in place before the retry.
  await gateway.say('Lena does.', 'Who counts them')
  await retry.click()
  await row('Lena does.').waitFor()
  expect(await retry.count()).toBe(0)
})

test('the assistant adds to the notes of a meeting while the user is writing in them, and nothing is lost', async () => {
  const main = ombrel.window()
  const { page, gateway } = ombrel
  await ombrel.goTo('Home')
  await main.getByRole('button', { name: 'Start meeting notes' }).first().click()
  await main.getByRole('button', { name: 'Start meeting', exact: true }).click()
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  await main.getByText('Recording now').waitFor()
  const notes = ombrel.window('live').getByRole('textbox', { name: 'Notes' })
  await notes.fill('Ask\nBudget')

  // The meeting was started just now, so it is expected as the first of the list. Its id is needed
  // because the prepared call has to name the meeting that it changes.
  const { id } = (await listMeetings(1))[0]!
  // In a call of a function the arguments are a text that contains JSON, not an object, so they
  // are turned into text here, before the whole reply is.
  const args = JSON.stringify({ id, part: 'notes', heading: 'Decision', text: 'We stay.' })
  const tool_calls = [{ id: 'a', type: 'function', function: { name: 'update_meeting', arguments: args } }]
  const json = { choices: [{ message: { role: 'assistant', tool_calls } }] }
  // The reply waits a second so that the change falls into the typing below, which lasts about 2.8
  // seconds: 46 characters at 60 milliseconds each.
  await gateway.next({ path: '/v1/', having: 'Keep the decision', delayMs: 1000, json })
  await ombrel.goTo('Chat')
  await message().fill('Keep the decision')
  await page.keyboard.press('Enter')
  await notes.click()
  // These two keys put the cursor at the end of the first line. The user thus writes in the middle
  // of the notes while the assistant adds to their end.
  await page.keyboard.press('Control+Home')
  await page.keyboard.press('End')
  const question = ' Lena who pays for the boats, and from when on'
  await page.keyboard.type(question, { delay: 60 })
  // Each side could overwrite the other. The expected text has the whole typed question in the
  // first line, the untouched second line, and the new section once at the end.
  const all = `Ask${question}\nBudget\n\n## Decision\n\nWe stay.\n`
  await expect.poll(() => notes.inputValue()).toBe(all)
})

test('after a restart, a cleared conversation is still empty, and an unsent message is still there', async () => {
  const main = ombrel.window()
  await main.getByRole('button', { name: 'Clear conversation' }).click()
  await main.getByRole('button', { name: 'Clear', exact: true }).click()
  await main.getByText('Ask Ombrel anything').waitFor()
  await message().fill('What is this?')
  // A screenshot serves as a handy picture. It is given as bytes, with no file on the disk that
  // Ombrel could read again after the restart.
  const picture = { name: 'boat.png', mimeType: 'image/png', buffer: await ombrel.page.screenshot() }
  await main.locator('input[type=file]').setInputFiles(picture)
  // "attached" asks that the button exists, even if it can't be seen at the moment.
  await main.getByRole('button', { name: 'Remove image 1' }).waitFor({ state: 'attached' })
  await ombrel.quit()
  await ombrel.start()
  await ombrel.goTo('Chat')
  await main.getByText('Ask Ombrel anything').waitFor()
  expect(await message().inputValue()).toBe('What is this?')
  await main.getByRole('button', { name: 'Remove image 1' }).waitFor({ state: 'attached' })
})
