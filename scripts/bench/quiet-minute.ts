import { setTimeout as wait } from 'node:timers/promises'
import type { Figure } from './figure.ts'
import { processorSecondsOf } from './process-cost.ts'
import { startSubject } from './subject.ts'

const WATCHED_MS = 60_000
/** In the first minutes, the work that follows the start is done. */
const SETTLING_MS = 90_000

/** Measures the processor time that the core needs in a minute in which nothing happens, and that it then asks no model. */
export async function measureQuietMinute(): Promise<Figure[]> {
  // With this, the heartbeat works from the first minute on, and at any time of the day.
  const subject = await startSubject({ environment: { OMBREL_FOLLOWUPS_NOW: '1', OMBREL_FOLLOWUPS: 'live' } })
  try {
    await subject.run('await ombrel.onboarding.complete()')
    await wait(SETTLING_MS)
    await subject.gateway.reset()
    const before = processorSecondsOf(subject.pid())
    await wait(WATCHED_MS)
    const used = processorSecondsOf(subject.pid()) - before
    const asked = await subject.gateway.asked('/v1/deepseek/chat/completions')
    return [
      { name: 'Processor time of the core in a quiet minute', value: used * 1000, unit: 'ms', limit: 300 },
      {
        name: 'Share of quiet minutes that ask a model',
        value: asked.length > 0 ? 100 : 0,
        unit: '%',
        limit: 0,
      },
    ]
  } finally {
    await subject.close()
  }
}
