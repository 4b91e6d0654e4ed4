// For tests that send the notes of a meeting. Import this module before any module that talks to the gateway, since
// these read its address when they are loaded.

import { afterEach, beforeEach, vi } from 'vitest'
import { createDesk, type Desk } from '../platform/desk/desk.ts'
import { useDesktop } from '../platform/desktop.ts'
import { USUAL_NOTES } from '../shared/meetings/usual-notes.ts'
import { useSignedIn } from './signed-in.ts'
import { storeMeeting } from './stored-meeting.ts'

export const { gateway } = await useSignedIn()

export const ID = '2026-12-01/10-00-00_pricing'
export const request = {
  meetingId: ID,
  recipients: ['ann@a.example'],
  sections: USUAL_NOTES,
  copyToSelf: false,
}

/**
 * Prepares a desktop and a meeting with a summary for each test. The timers are fake, so the test decides when the four
 * seconds are over.
 */
export function useNotesToSend(): { desk: Desk } {
  const present = {} as { desk: Desk }
  beforeEach(() => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    present.desk = createDesk()
    useDesktop(present.desk)
    const summary = { summary: '## Key points\n- Up', actionItems: ['Draft the price list'] }
    storeMeeting(ID, { title: 'Pricing' }, { 'finalize.json': summary })
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  return present
}

/** Returns the requests to share something that the gateway has got. */
export async function sends(): Promise<Record<string, unknown>[]> {
  const asked = await gateway.asked('/v1/share')
  return asked.filter(({ method }) => method === 'POST').map(({ body }) => JSON.parse(body))
}
