import { expect, test } from 'vitest'
import {
  consentCardDue,
  isAutoMeetingTitle,
  isStartCancelled,
  RECORDING_CONSENT_DEFAULTS,
  resolveRecordingConsentSettings,
} from './defaults.ts'

test('only titles that nobody chose may be replaced', () => {
  const automatic = [
    '   ',
    'Meeting',
    'Zoom meeting',
    ' Google Meet meeting ',
    'Untitled meeting - started directly',
  ]
  expect(automatic.filter((title) => !isAutoMeetingTitle(title))).toEqual([])
  expect(['meeting', 'Zoom call', 'Zoom meeting with Kim'].filter(isAutoMeetingTitle)).toEqual([])
})

test('a malformed value never silences the recording notice', () => {
  for (const nothing of [undefined, null, {}]) {
    expect(resolveRecordingConsentSettings(nothing)).toEqual(RECORDING_CONSENT_DEFAULTS)
  }
  const malformed = {
    consentNotice: 'false',
    consentEveryTime: 'true',
    consentAcknowledged: 1,
    autoDetect: 0,
  }
  expect(resolveRecordingConsentSettings(malformed)).toEqual(RECORDING_CONSENT_DEFAULTS)
})

test('the card before a recording is due once, then only on request', () => {
  const due = (changes: object) => consentCardDue({ ...RECORDING_CONSENT_DEFAULTS, ...changes })
  expect(due({})).toBe(true)
  expect(due({ consentAcknowledged: true })).toBe(false)
  expect(due({ consentAcknowledged: true, consentEveryTime: true })).toBe(true)
  expect(due({ consentNotice: false, consentEveryTime: true })).toBe(false)
})

test('a refused start is known again after the bridge has wrapped its error', () => {
  const refusal = 'cancelled: recording not started — the consent notice was dismissed'
  const wrapped = `Error invoking remote method 'recording:start': Error: ${refusal}`
  expect([new Error(refusal), new Error(wrapped), wrapped].every(isStartCancelled)).toBe(true)
  expect(
    [new Error('the user cancelled: earlier'), new Error('no microphone'), undefined].some(isStartCancelled),
  ).toBe(false)
})
