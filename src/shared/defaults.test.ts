/*
 * Checks that settings of the wrong type fall back to their defaults, and how three consent flags
 * together decide whether the card is due.
 */
import { expect, test } from 'vitest'
import { consentCardDue, RECORDING_CONSENT_DEFAULTS, resolveRecordingConsentSettings } from './defaults.ts'

test('a malformed value never silences the recording notice', () => {
  for (const nothing of [undefined, null, {}]) {
    expect(resolveRecordingConsentSettings(nothing)).toEqual(RECORDING_CONSENT_DEFAULTS)
  }
  // Read by truthiness, the 1 would count as an acknowledgement and the 0 would switch detection
  // off.
  const malformed = {
    consentNotice: 'false',
    consentEveryTime: 'true',
    consentAcknowledged: 1,
    autoDetect: 0,
  }
  expect(resolveRecordingConsentSettings(malformed)).toEqual(RECORDING_CONSENT_DEFAULTS)
})

test('the consent card is shown before the first recording, and later only if the user wants it every time', () => {
  const due = (changes: object) => consentCardDue({ ...RECORDING_CONSENT_DEFAULTS, ...changes })
  expect(due({})).toBe(true)
  expect(due({ consentAcknowledged: true })).toBe(false)
  expect(due({ consentAcknowledged: true, consentEveryTime: true })).toBe(true)
  // A notice that is switched off outweighs the wish to see it every time.
  expect(due({ consentNotice: false, consentEveryTime: true })).toBe(false)
})
