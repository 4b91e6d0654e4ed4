/*
 * Checks that answering a reminder through its chip closes the matching loop in the ledger and
 * takes the chips off that reminder alone. The request goes through the API that a page uses,
 * while the results are read straight from the ledger and the conversation.
 */
import { beforeEach, expect, test } from 'vitest'
import { openAskingPage } from '../../../testing/asking-page.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { openLoop } from '../../../testing/open-loop.ts'
import { conversation } from '../../chat/conversation.ts'
import { changeLedger, readLedger } from '../../followups/ledger.ts'

useFreshHome()
let ombrel: ReturnType<typeof openAskingPage>['ombrel']
beforeEach(() => {
  ;({ ombrel } = openAskingPage())
})

test('once the user has tapped a chip of a reminder, its chips are not offered again, but those of others are', async () => {
  changeLedger(({ loops }) => void loops.push(openLoop('2026-11-27T15:00')))
  const chat = await conversation()
  // Two reminders with the same wording differ only in the id inside their chips, so the removal
  // has to go by that id.
  for (const id of ['abcdefgh', 'qrstuvwx']) {
    const suggestions = ['done', 'later'].map((answer) => `[loop_${answer}:${id}] ${answer}`)
    await chat.add({ role: 'assistant', content: 'It is due.', suggestions, quotesOthers: true })
  }
  expect(await ombrel.google.action('loop_done', 'abcdefgh')).toEqual({ ok: true, note: '' })
  expect(readLedger().loops[0]!.status).toBe('done')
  // The rows stand in the order in which they were added, so the first belongs to the tapped id.
  const [tapped, other] = chat.rows
  expect([tapped!.suggestions, other!.suggestions]).toMatchObject([undefined, { length: 2 }])
})
