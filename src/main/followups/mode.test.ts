import { afterEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { followUpMode, readsMail } from './mode.ts'

useFreshHome()
afterEach(() => vi.unstubAllEnvs())

function choose(settings: object): void {
  for (const file of ['desktop-settings.json', 'bot/settings.json']) writeData(file, settings)
}

test.each([
  ['LIVE ', { followUps: 'off' }, 'live'],
  ['yes', { followUps: 'shadow' }, 'shadow'],
  ['', { followUps: 'live', enabled: false }, 'off'],
  ['', {}, 'off'],
])('with %j in the environment and %j in the settings, follow-ups are %3$s', (forced, heartbeat, mode) => {
  vi.stubEnv('OMBREL_FOLLOWUPS', forced)
  choose({ heartbeat })
  expect(followUpMode()).toBe(mode)
})

test('follow-ups look into the mail when everything allows it, or when the environment decides', () => {
  vi.stubEnv('OMBREL_FOLLOWUPS', 'live')
  const forced = (value: string | undefined, heartbeat: object, assistant = {}) => {
    vi.stubEnv('OMBREL_FOLLOWUPS_MAIL', value)
    choose({ heartbeat, assistant })
    return readsMail()
  }
  const refusals: [heartbeat: object, assistant?: object][] = [
    // Earlier versions asked for the mail separately.
    [{ followUps: 'live' }],
    [{ followUpsMail: true, enabled: false }],
    [{ followUpsMail: false }],
    [{ followUpsMail: true }, { agentTeam: false }],
  ]
  for (const refusal of refusals) {
    expect([forced(undefined, ...refusal), forced(' 1 ', ...refusal)]).toEqual([false, true])
  }
  const wanted = {}
  expect([forced('yes', wanted), forced('0', wanted)]).toEqual([true, false])
  vi.stubEnv('OMBREL_FOLLOWUPS', 'off')
  expect(forced('1', wanted)).toBe(false)
})
