/*
 * Runs one table of the core's answers through `recordEvent` and checks what the user would be
 * told.
 */
import { expect, test } from 'vitest'
import type { StartResult } from '../../../src/shared/contract/calendar.ts'
import { installFakeCore } from '../../testing/fake-core.ts'

const core = installFakeCore({
  'daemon:status': () => ({ reachable: true }),
  'daemon:identity': () => ({ signedIn: true }),
})
/**
 * Imported only now, so that the fake core is there when the module loads.
 */
const { recordEvent } = await import('./record-event.ts')

// Null in the first place means that the core has no handler for the request.
test.each<[StartResult | null, string | null]>([
  [{ ok: true }, null],
  [{ ok: false, cancelled: true }, null],
  [{ ok: false, error: "You're offline — Ombrel needs a connection to transcribe" }, "You're offline"],
  [null, 'no answer'],
])(
  'recording an event tells why it failed, unless it worked or the user cancelled it: %o',
  async (answer, problem) => {
    if (answer) core.answers['calendar:record'] = () => answer
    else delete core.answers['calendar:record']
    const told = await recordEvent({ title: 'Design sync', startISO: '2026-09-29T10:00', allDay: false })
    // Null must match exactly; of a problem, only a part of the text.
    expect(told).toEqual(problem && expect.stringContaining(problem))
  },
)
