import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from './figure.ts'
import { processorSecondsOf } from './process-cost.ts'
import { endMeeting, startMeeting } from './running-meeting.ts'
import type { Subject } from './subject.ts'

const WATCHED_MS = 60_000
/** The first minute isn't measured. It needs much processor time even without a meeting. */
const SETTLING_MS = 60_000
const PROMISE = 'I will send Jonas the revised offer tomorrow morning.'

/** Measures the processor time of the core during a meeting, with speaker names, screen text and suggestions. */
export async function measureRecordingCost(subject: Subject): Promise<Figure[]> {
  const id = await startMeeting(subject)
  await wait(SETTLING_MS)
  await subject.gateway.reset()
  const before = processorSecondsOf(subject.pid())
  await subject.localService.say(PROMISE, 'mic')
  await wait(WATCHED_MS)
  const used = processorSecondsOf(subject.pid()) - before
  const missing = await whatIsMissing(subject, id)
  await endMeeting(subject, id)
  if (missing.length > 0) throw new Error(`The meeting ran without ${missing.join(' and ')}.`)
  const share = (used * 1000 * 100) / WATCHED_MS
  return [{ name: 'Processor time of the core in a meeting', value: share, unit: '%', limit: 1.5 }]
}

/** Returns which parts of a recording didn't work. The figure would then be too low. */
async function whatIsMissing({ run, gateway }: Subject, id: string): Promise<string[]> {
  const { screen, speakers } = await run<{ screen: { lines: number }; speakers: string[] }>(`
    const { segments } = await ombrel.meetings.get(${JSON.stringify(id)})
    const screen = await ombrel.screenText.state(${JSON.stringify(id)})
    return { screen, speakers: segments.map(({ speaker }) => speaker) }`)
  const asked = await gateway.asked('/v1/deepseek/chat/completions')
  const parts = {
    'the text on the screen': screen.lines > 0,
    'the names of speakers': speakers.includes('Priya Nair'),
    suggestions: asked.length > 0,
  }
  return Object.entries(parts).flatMap(([name, isThere]) => (isThere ? [] : [name]))
}
