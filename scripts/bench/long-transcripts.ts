import { setTimeout as wait } from 'node:timers/promises'
import { type Figure, medians } from './figure.ts'
import { IN_PAGE } from './in-page.ts'
import { makeMeetings } from './make-meetings.ts'
import { endMeeting, startMeeting, writeTranscript } from './running-meeting.ts'
import type { Subject } from './subject.ts'

const LONG = 5000
const SHORT = 200
const ROUNDS = 13
/** For the same work with a long and a short transcript. Only the computer makes their times differ. */
const NO_LONGER = 1.2
/** For the page of a meeting. The core reads and sends the whole transcript, although the page only draws what is visible. */
const LITTLE_LONGER = 1.5
/** For the average time of a frame, which grows when frames are late. Less than two in a hundred may be late. */
const NO_DROPPED_FRAMES = 1.02
const FRAMES = 60
/** After this time, the core has noticed that a transcript has changed. */
const POLLS_MS = 2000
const SETTLING_MS = 300

/** Compares a long transcript with a short one, on the page of a meeting and in the live window. */
export async function measureLongTranscripts(subject: Subject): Promise<Figure[]> {
  return [...(await measurePage(subject)), ...(await measureLiveWindow(subject))]
}

async function measurePage(subject: Subject): Promise<Figure[]> {
  // Each meeting is opened only once, since the page remembers those that it has shown.
  const meetings = makeMeetings(subject.home, 2 * (ROUNDS + 1) + 1)
  const open = async (blocks: number) => {
    const id = meetings.shift()!
    writeTranscript(subject, id, blocks)
    await subject.run(`
      ${IN_PAGE}
      await appears('nav[aria-label="Views"] button:nth-child(4)').then((view) => view.click())
      await disappears('#meeting-transcript')`)
    return subject.run<{ page: number; transcript: number }>(`
      ${IN_PAGE}
      const begin = performance.now()
      void ombrel.win.openMeeting(${JSON.stringify(id)})
      const title = await appears('#meeting-transcript h2 button')
      await painted()
      const page = performance.now() - begin
      // The page requests some more after it is shown.
      await new Promise((later) => setTimeout(later, ${SETTLING_MS}))
      const transcript = await timeToOpen(
        () => {
          if (title.ariaExpanded === 'true') title.click()
          return disappears('#meeting-transcript [data-row]')
        },
        () => {
          title.click()
          return appears('#meeting-transcript [data-row]')
        },
      )
      return { page, transcript }`)
  }
  let last = { page: 0, transcript: 0 }
  const times = await medians(ROUNDS, {
    async shortPage() {
      last = await open(SHORT)
      return last.page
    },
    short: async () => last.transcript,
    async longPage() {
      last = await open(LONG)
      return last.page
    },
    long: async () => last.transcript,
  })
  await open(LONG)
  return [
    {
      name: `A meeting with ${LONG} blocks opens its page`,
      value: times.longPage,
      unit: 'ms',
      yardstick: { name: `with ${SHORT} blocks`, value: times.shortPage },
      limit: LITTLE_LONGER,
    },
    ...figures("the meeting's page", times, await timesOfFrames(subject, '')),
  ]
}

async function measureLiveWindow(subject: Subject): Promise<Figure[]> {
  const id = await startMeeting(subject)
  const open = async (blocks: number) => {
    writeTranscript(subject, id, blocks)
    await wait(POLLS_MS)
    return subject.run<number>(
      `
      ${IN_PAGE}
      return timeToOpen(
        async () => {
          await ombrel.live.hide()
          await until(() => document.hidden)
        },
        () => {
          void ombrel.live.open()
          return until(() => !document.hidden && document.querySelector('[data-row]'))
        },
      )`,
      'live',
    )
  }
  const times = await medians(ROUNDS, { short: () => open(SHORT), long: () => open(LONG) })
  const frames = await timesOfFrames(subject, 'live')
  await endMeeting(subject, id)
  return figures('the live window', times, frames)
}

function figures(
  place: string,
  { long, short }: { long: number; short: number },
  { scrolling, still }: { scrolling: number; still: number },
): Figure[] {
  return [
    {
      name: `A transcript of ${LONG} blocks opens in ${place}`,
      value: long,
      unit: 'ms',
      yardstick: { name: `${SHORT} blocks`, value: short },
      limit: NO_LONGER,
    },
    {
      name: `A frame while ${place} scrolls`,
      value: scrolling,
      unit: 'ms',
      yardstick: { name: 'while it stands still', value: still },
      limit: NO_DROPPED_FRAMES,
    },
  ]
}

function timesOfFrames(subject: Subject, route: string) {
  return medians(ROUNDS, {
    still: () => timeOfFrame(subject, route, 0),
    scrolling: () => timeOfFrame(subject, route, 90),
  })
}

/** Returns the average time of a frame while the transcript scrolls by `step` pixels in each frame. */
function timeOfFrame(subject: Subject, route: string, step: number): Promise<number> {
  return subject.run(
    `
    let area = document.querySelector('[data-row]')
    while (getComputedStyle(area).overflowY !== 'auto') area = area.parentElement
    // Scrolls towards the end that is farther away.
    const direction = area.scrollTop > area.scrollHeight / 2 ? -1 : 1
    await new Promise(requestAnimationFrame)
    const begin = performance.now()
    for (let frame = 0; frame < ${FRAMES}; frame++) {
      area.scrollTop += direction * ${step}
      await new Promise(requestAnimationFrame)
    }
    return (performance.now() - begin) / ${FRAMES}`,
    route,
  )
}
