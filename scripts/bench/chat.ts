// Measures the chat after years of use.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Figure, medians, timeOf } from './figure.ts'
import { IN_PAGE } from './in-page.ts'
import { makeMeetings } from './make-meetings.ts'
import { makeMemories } from './make-memories.ts'
import { makePages } from './make-pages.ts'
import type { Subject } from './subject.ts'

const THINKING_MS = 2000
const MANY = 500
const FEW = 60
const ROUNDS = 5

/**
 * The home is filled first, so that both measurements run against the large collections. The
 * opening is measured second; it overwrites the conversation in which the answer was measured.
 */
export async function measureChat(subject: Subject): Promise<Figure[]> {
  makeMeetings(subject.home, 2000)
  makePages(subject.home, 10_000)
  makeMemories(subject.home, 1000)
  return [await measureAnswer(subject), await measureOpening(subject)]
}

/** Measures the time from Enter until the answer is shown. The model alone is the yardstick. */
async function measureAnswer({ gateway, run }: Subject): Promise<Figure> {
  const message = { role: 'assistant', content: 'The second quote was lower.' }
  await gateway.next({
    path: '/v1/deepseek/',
    having: 'You are Ombrel',
    delayMs: THINKING_MS,
    json: { choices: [{ message, finish_reason: 'stop' }] },
    times: 0,
  })
  // The body holds the text that `having` asks for, so this bare request can get the same delayed
  // answer as the chat.
  const askModel = () =>
    fetch(`${gateway.url}/v1/deepseek/chat/completions`, { method: 'POST', body: 'You are Ombrel' })
  const times = await medians(ROUNDS, {
    model: timeOf(async () => (await askModel()).json()),
    // Each round brings the same answer, so its presence proves nothing; the parts around it are
    // counted instead, for example 1 before the first answer and 2 after it. The value is set
    // through the prototype's setter because React overrides the property on the element and would
    // otherwise miss the change. The clock starts after the typed text is painted, so typing isn't
    // counted.
    answer: () =>
      run<number>(`
        ${IN_PAGE}
        openView('Chat')
        const box = await appears('textarea')
        const answers = () => document.body.textContent.split('${message.content}').length
        const before = answers()
        const { set } = Object.getOwnPropertyDescriptor(document.defaultView.HTMLTextAreaElement.prototype, 'value')
        set.call(box, 'What did we decide about the Northpine contract in the last meeting?')
        box.dispatchEvent(new document.defaultView.Event('input', { bubbles: true }))
        await painted()
        const begin = performance.now()
        const enter = { key: 'Enter', code: 'Enter', bubbles: true, cancelable: true }
        box.dispatchEvent(new document.defaultView.KeyboardEvent('keydown', enter))
        await until(() => answers() > before)
        await painted()
        return performance.now() - begin`),
  })
  // Takes the prepared answer away again, so that it doesn't reach later measurements.
  await gateway.reset()
  return {
    name: 'From Enter to the answer, with thousands of pages and meetings',
    value: times.answer,
    unit: 'ms',
    yardstick: { name: 'the model alone', value: times.model },
    limit: 1.2,
  }
}

/**
 * Restarts Ombrel, and returns how long the chat then takes to open for the first time, until it shows a text. `prepare` runs while
 * Ombrel isn't running.
 */
export async function timeOfFirstLook(subject: Subject, text: string, prepare: () => void): Promise<number> {
  await subject.quit()
  prepare()
  await subject.start()
  // The text is put between single quotes in the script, so it must not contain a single quote or
  // a backslash. The second of waiting comes before the clock starts and isn't part of the result.
  return subject.run<number>(`
    ${IN_PAGE}
    // The page loads the code of its screens when it is idle.
    await new Promise((later) => setTimeout(later, 1000))
    const begin = performance.now()
    openView('Chat')
    await until(() => document.querySelector('textarea') && document.body.textContent.includes('${text}'))
    await painted()
    return performance.now() - begin`)
}

async function measureOpening(subject: Subject): Promise<Figure> {
  // Only the last message holds this text, so the wait ends when the newest message is there, not
  // just any part of the conversation. The count in it keeps the two sizes apart.
  const open = (count: number) =>
    timeOfFirstLook(subject, `Newest of ${count}`, () => writeConversation(subject.home, count))
  const times = await medians(ROUNDS, { few: () => open(FEW), many: () => open(MANY) })
  return {
    name: `The chat opens with ${MANY} messages`,
    value: times.many,
    unit: 'ms',
    yardstick: { name: `with ${FEW}`, value: times.few },
    limit: 1.5,
  }
}

function writeConversation(home: string, count: number): void {
  const now = Date.now()
  // Oldest first, one minute apart: of 60 messages, number 0 is the user's from 60 minutes ago and
  // number 59 the assistant's from one minute ago.
  const messages = Array.from({ length: count }, (_, at) => ({
    role: at % 2 ? 'assistant' : 'user',
    content: at === count - 1 ? `Newest of ${count}` : 'The second quote was lower. '.repeat(20),
    ts: now - (count - at) * 60_000,
  }))
  // Replaces the whole conversation. The folder must exist already, as writeFileSync doesn't
  // create it.
  writeFileSync(join(home, '.ombrel', 'bot', 'conversation.json'), JSON.stringify({ messages }))
}
