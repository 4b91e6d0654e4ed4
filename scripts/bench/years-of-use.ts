import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Figure, medians } from './figure.ts'
import { IN_PAGE } from './in-page.ts'
import { makeUsedHome, USED_HOME_ENVIRONMENT, type Use } from './make-used-home.ts'
import { makeQuestions } from './page-texts.ts'
import { memoryOf, processorSecondsOf } from './process-cost.ts'
import { nextStep } from './progress.ts'
import { endMeeting, startMeeting } from './running-meeting.ts'
import { type Subject, startSubject } from './subject.ts'

/** Two running applications: one that was used for a month, and one that was used for years. */
type Ombrels = Record<Use, Subject>

/** Each measurement can be chosen by its name: `npm run bench -- years:rename`. */
const ROWS: Record<string, (ombrels: Ombrels) => Promise<Figure[]>> = {
  search: measureFirstSearch,
  answer: measureFirstAnswer,
  waits: measureWaits,
  memory: measureMemoryInUse,
  screens: measureScreens,
  rename: measureRename,
}

/** Compares Ombrel after three years of use with Ombrel after one month. Returns each figure as soon as it is there. */
export async function* measureYears(_: Subject, rows: string[]): AsyncGenerator<Figure> {
  const unknown = rows.filter((row) => !(row in ROWS))
  if (unknown.length > 0) throw new Error(`There are the rows ${Object.keys(ROWS).join(', ')}.`)
  const ombrels = { month: await startUsed('month'), years: await startUsed('years') }
  nextStep('years: waiting until the work of their first start is done')
  await Promise.all(Object.values(ombrels).map(rest))
  for (const [name, measure] of Object.entries(ROWS)) {
    if (rows.length > 0 && !rows.includes(name)) continue
    nextStep(`years:${name}`)
    yield* await measure(ombrels)
  }
  await ombrels.years.close()
  await ombrels.month.close()
}

async function startUsed(use: Use): Promise<Subject> {
  nextStep(`years: starting Ombrel with the data of ${use === 'years' ? 'three years' : 'a month'}`)
  const subject = await startSubject({
    fill: (home) => makeUsedHome(home, use),
    environment: USED_HOME_ENVIRONMENT,
  })
  await search(subject, QUESTIONS[0]!)
  // Waits until the index of words has been written to its file.
  while (readdirSync(join(subject.home, '.ombrel', 'index')).some((name) => name.includes('.tmp-')))
    await wait(500)
  return subject
}

/**
 * Waits until the work of the first start is done, such as making the vectors of the memories. A real user has had that long
 * ago.
 */
async function rest({ pid }: Subject): Promise<void> {
  await wait(FIRST_WORK_MS)
  for (let before = -1, now = 0; now - before > QUIET_SECONDS; ) {
    before = processorSecondsOf(pid())
    await wait(LOOK_MS)
    now = processorSecondsOf(pid())
  }
}

async function restart(subject: Subject): Promise<void> {
  await subject.quit()
  await subject.start()
}

/** After this time, Ombrel has begun all work that follows a start. */
const FIRST_WORK_MS = 15_000
const LOOK_MS = 2000
/** Ombrel is at rest when it uses less processor time than this between two looks. */
const QUIET_SECONDS = 0.2

const QUESTIONS = makeQuestions(12)

function search({ run }: Subject, query: string): Promise<unknown> {
  return run(`await ombrel.wiki.search({ query: ${JSON.stringify(query)} })`)
}

/** Runs a measurement in both applications, and returns both results. */
function afterBoth(
  { month, years }: Ombrels,
  rounds: number,
  measure: (subject: Subject) => Promise<number>,
): Promise<Record<Use, number>> {
  return medians(rounds, { month: () => measure(month), years: () => measure(years) })
}

/** Returns both results as figures. Only the one after three years has a limit. */
function figuresOf(name: string, unit: Figure['unit'], times: Record<Use, number>, limit: number): Figure[] {
  return [
    { name: `${name} after a month`, value: times.month, unit },
    { name: `${name} after three years`, value: times.years, unit, limit },
  ]
}

async function measureFirstSearch(ombrels: Ombrels): Promise<Figure[]> {
  const times = await afterBoth(ombrels, 3, async (subject) => {
    await restart(subject)
    const before = processorSecondsOf(subject.pid())
    await search(subject, QUESTIONS[1]!)
    return (processorSecondsOf(subject.pid()) - before) * 1000
  })
  return figuresOf('Processor time of the first search', 'ms', times, 1000)
}

/** Measures the time from the start until the model gets pages of the user with a question. Asks again and again until then. */
async function measureFirstAnswer(ombrels: Ombrels): Promise<Figure[]> {
  const times = await afterBoth(ombrels, 3, async (subject) => {
    await subject.quit()
    const begin = Date.now()
    await subject.start()
    while (!(await isAnsweredWithPages(subject))) await wait(100)
    return Date.now() - begin
  })
  return figuresOf("Start to an answer that knows the user's pages", 'ms', times, 2000)
}

let asked = 0

async function isAnsweredWithPages({ run, gateway }: Subject): Promise<boolean> {
  const words = QUESTIONS.filter((question) => /[a-z]/.test(question))
  const question = `${words[asked++ % words.length]} (${asked})`
  const message = { role: 'assistant', content: 'The second quote was lower.' }
  const json = { choices: [{ message, finish_reason: 'stop' }] }
  await gateway.next({ path: '/v1/deepseek/', having: question, json })
  await run(`
    const answered = new Promise((done) => ombrel.bot.onDone(done))
    await ombrel.bot.send({ text: ${JSON.stringify(question)} })
    await answered`)
  const requests = await gateway.asked('/v1/deepseek/')
  const told = requests
    .map((request) => JSON.stringify(request))
    .find((request) => request.includes(question))
  return told!.includes('AUTO-RETRIEVED')
}

/** Measures the longest wait of a request while the user searches and asks the assistant, during a recording. */
async function measureWaits(ombrels: Ombrels): Promise<Figure[]> {
  const meetings = new Map<Subject, string>()
  for (const subject of Object.values(ombrels)) {
    await isAnsweredWithPages(subject)
    meetings.set(subject, await startMeeting(subject))
  }
  const times = await afterBoth(ombrels, 5, async (subject) => {
    const watching = subject.run<number>(`
      let longest = 0
      window.isSearching = true
      while (window.isSearching) {
        const begin = performance.now()
        await ombrel.startup.status()
        longest = Math.max(longest, performance.now() - begin)
      }
      return longest`)
    for (const question of QUESTIONS) await search(subject, question)
    await isAnsweredWithPages(subject)
    await subject.run('window.isSearching = false')
    return watching
  })
  for (const [subject, meeting] of meetings) await endMeeting(subject, meeting)
  return figuresOf('Longest wait of a request during a search or question', 'ms', times, 50)
}

async function measureMemoryInUse(ombrels: Ombrels): Promise<Figure[]> {
  const megabytes = await afterBoth(ombrels, 1, async (subject) => {
    await restart(subject)
    for (const question of QUESTIONS) await search(subject, question)
    await isAnsweredWithPages(subject)
    await wait(5000)
    return memoryOf(subject.pid())
  })
  return figuresOf('Memory of the core in use', 'MB', megabytes, 500)
}

/** The heading of each view, and a selector for the rows of its list. */
const VIEWS = {
  'To-dos': ['To-dos', 'article'],
  Dictation: ['History', 'li[data-row]'],
  Meetings: ['Meetings', 'section li'],
}

async function measureScreens(ombrels: Ombrels): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const [view, [heading, row]] of Object.entries(VIEWS)) {
    const times = await afterBoth(ombrels, 5, ({ run }) =>
      run(`
        ${IN_PAGE}
        const shows = (heading, row) => () =>
          document.querySelector('h1')?.textContent === heading && document.querySelector(row)
        return timeToOpen(
          () => {
            openView('Knowledge')
            return until(shows('Knowledge', '[data-row]'))
          },
          () => {
            openView('${view}')
            return until(shows('${heading}', '${row}'))
          },
        )`),
    )
    figures.push({
      name: `${view} opens after three years`,
      value: times.years,
      unit: 'ms',
      yardstick: { name: 'after a month', value: times.month },
      limit: 1.3,
    })
  }
  return figures
}

async function measureRename(ombrels: Ombrels): Promise<Figure[]> {
  let title = 0
  const times = await afterBoth(ombrels, 9, ({ run }) =>
    run(`
      const { wiki, relPath } = (await ombrel.wiki.list()).find((page) => page.relPath.endsWith('/page-40.md'))
      const begin = performance.now()
      await ombrel.wiki.rename({ wiki, relPath, title: 'Renamed ${++title}' })
      return performance.now() - begin`),
  )
  return figuresOf('Renaming a page', 'ms', times, 20)
}
