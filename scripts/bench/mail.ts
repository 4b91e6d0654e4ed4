/*
 * Times how 200 threads, made up in memory, pass through three steps: reading, choosing those to
 * judge, and writing a task for each. All of it runs in an empty home folder that is removed
 * afterwards.
 */
import { mailTask } from '../../src/main/followups/mail/mail-task.ts'
import { readThread } from '../../src/main/followups/mail/mail-thread.ts'
import { threadsToJudge } from '../../src/main/followups/mail/mail-triage.ts'
import { type Figure, medians, timeOf } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'

const THREADS = 200
const ME = 'maya@northpine.example'

/** Bodies that a careless reader needs long for, of half a megabyte each. */
const BODIES = [
  '<'.repeat(500_000),
  '<head '.repeat(80_000),
  `<style>${'a'.repeat(500_000)}`,
  '<p>Could you send it by <b>Friday</b>?</p>'.repeat(12_000),
  '<!--'.repeat(120_000),
  '&amp;'.repeat(100_000),
].map((html) => Buffer.from(html).toString('base64url'))

/** Measures how long the threads of a day take to be sorted and written down for the model that reads them. */
export function measureMail(): Promise<Figure[]> {
  return inFreshHome(async () => {
    // Made once and outside the timed function, so that only the sorting counts and each round
    // gets the same threads.
    const threads = Array.from({ length: THREADS }, threadOf)
    const { sorting } = await medians(7, {
      sorting: timeOf(() => {
        // A thread for which there is no result becomes an empty list, which flatMap drops.
        const read = threads.flatMap((thread) => readThread(thread, ME) ?? [])
        return threadsToJudge(read, {}, new Set()).map((row) => mailTask(row, ME))
      }),
    })
    return [{ name: `Sorting ${THREADS} threads of mails`, value: sorting, unit: 'ms', limit: 200 }]
  })
}

/**
 * Messages are a minute apart, the oldest first, and threads don't overlap: thread 0 is 5 to 1
 * minutes old, thread 1 is 10 to 6. Each thread has five of the six bodies.
 */
function threadOf(_: unknown, number: number) {
  const messages = Array.from({ length: 5 }, (_, at) => ({
    labelIds: ['INBOX'],
    internalDate: String(Date.now() - (number * 5 + 5 - at) * 60_000),
    payload: {
      mimeType: 'text/html',
      headers: [
        { name: 'From', value: `"Duarte, Ines" <ines${number}@harborline.example>` },
        { name: 'To', value: ME },
        { name: 'Subject', value: `Pilot ${number}` },
      ],
      body: { data: BODIES[(number + at) % BODIES.length] },
    },
  }))
  return { id: `t${number}`, historyId: '1', messages }
}
