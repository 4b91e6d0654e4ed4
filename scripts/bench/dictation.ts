/*
 * Fills the dictation history, waits for a file to appear in the home folder, and gives the
 * gateway a fixed answer. Then it runs whole dictations in the page, in the modes "fix" and
 * "translate" by turns, and makes two figures of the median times. The gateway is reset only after
 * both are measured.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Figure, medians } from './figure.ts'
import { IN_PAGE } from './in-page.ts'
import { KEYS_HEARD, type Subject } from './subject.ts'

const ROUNDS = 5
const EARLIER = 2000

/** Measures the time from the end of a dictation until its text is at the cursor. The model answers immediately. */
export async function measureDictation({ gateway, home, run, tab }: Subject): Promise<Figure[]> {
  writeHistory(home)
  await tab.focus()
  // There is no time limit here: without this file, the measurement never begins.
  while (!existsSync(join(home, KEYS_HEARD))) await wait(50)
  await gateway.next({
    path: '/v1/',
    having: 'transcribed from one language',
    json: { choices: [{ message: { role: 'assistant', content: 'Das Angebot ist unterwegs.' } }] },
    times: 0,
  })
  // The clock starts once the state has a text, so what comes before doesn't count. The answer is
  // the same each time, so the script waits for any change of the box, not for certain words.
  const dictate = (mode: string) => () =>
    run<number>(`
      ${IN_PAGE}
      const { dictation } = ombrel
      const reaches = async (isSo) => { while (!isSo(await dictation.state())) await painted() }
      openView('Chat')
      const box = await appears('textarea')
      await until(() => {
        box.focus()
        return document.activeElement === box
      })
      const before = box.value
      await dictation.trigger('${mode}')
      await reaches(({ text }) => text)
      const begin = performance.now()
      void dictation.confirm()
      await until(() => box.value !== before)
      const took = performance.now() - begin
      // The next dictation can only begin when the user's clipboard has been restored.
      await reaches(({ phase }) => phase === 'hidden')
      return took`)
  // One more round runs first and isn't counted, so each mode dictates six times.
  const times = await medians(ROUNDS, { typed: dictate('fix'), translated: dictate('translate') })
  await gateway.reset()
  return [
    { name: 'Dictated words appear at the cursor', value: times.typed, unit: 'ms', limit: 100 },
    { name: 'Dictated words appear, translated by a model', value: times.translated, unit: 'ms', limit: 100 },
  ]
}

/**
 * Entries are a minute apart, the newest first, with 320 characters each. The folder must exist
 * already, and an earlier history is replaced.
 */
function writeHistory(home: string): void {
  const text = 'The offer for Harborline is on its way. '.repeat(8)
  const entries = Array.from({ length: EARLIER }, (_, at) => {
    return {
      id: randomUUID(),
      ts: Date.now() - at * 60_000,
      mode: 'fix',
      raw: text,
      result: text,
      status: 'ok',
    }
  })
  writeFileSync(join(home, '.ombrel', 'data', 'dictation-history.json'), JSON.stringify(entries, null, 2))
}
