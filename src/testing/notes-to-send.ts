// A meeting whose notes can be sent, with a gateway that takes them. Import it before any module that talks to the gateway:
// its address is read when they are loaded.

import { afterAll, afterEach, beforeEach, vi } from 'vitest'
import { startDaemon, type TestDaemon, testGateway, tokenOf } from '../../stand-ins/testing.ts'
import { createDesk, type Desk } from '../platform/desk/desk.ts'
import { useDesktop } from '../platform/desktop.ts'
import { USUAL_NOTES } from '../shared/usual-notes.ts'
import { useFreshHome } from './fresh-home.ts'
import { storeMeeting } from './stored-meeting.ts'

export const gateway = await testGateway()
Object.assign(process.env, gateway.environment)

export const ID = '2026-12-01/10-00-00_pricing'
export const request = {
  meetingId: ID,
  recipients: ['ann@a.example'],
  sections: USUAL_NOTES,
  copyToSelf: false,
}

/** Each test has a desk of its own, and says itself when the four seconds pass. */
export function useNotesToSend(): { desk: Desk } {
  const present = {} as { desk: Desk }
  let daemon: TestDaemon
  useFreshHome()
  beforeEach(async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    present.desk = createDesk()
    useDesktop(present.desk)
    daemon = await startDaemon({ gatewayUrl: gateway.url })
    await daemon.signIn()
    const minutes = { summary: '## Key points\n- Up', actionItems: ['Draft the price list'] }
    storeMeeting(ID, { title: 'Pricing' }, { 'finalize.json': minutes })
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  })
  afterEach(async () => {
    vi.useRealTimers()
    vi.restoreAllMocks()
    await gateway.reset()
    const headers = { Authorization: `Bearer ${tokenOf()}` }
    await fetch(`${gateway.url}/v1/account`, { method: 'DELETE', headers })
    await daemon.stop()
  })
  afterAll(() => gateway.close())
  return present
}

/** What the gateway was asked to send. */
export async function sends(): Promise<Record<string, unknown>[]> {
  const asked = await gateway.asked('/v1/share')
  return asked.filter(({ method }) => method === 'POST').map(({ body }) => JSON.parse(body))
}
