/*
 * Checks bannersOf through one line of text per banner, written as "about: text timeLeft". A
 * situation names just what differs from a normal English recording that began ten minutes ago and
 * was heard this moment, without the consent hint. Time is passed in as a fixed NOW, so the
 * thresholds can be tested to the millisecond.
 */
import { expect, test } from 'vitest'
import type { ActiveSession } from '../../src/shared/contract/recording.ts'
import { bannersOf } from './banners.ts'

const NOW = Date.parse('2026-10-05T09:10:00Z')
const SAID = [{ channel: 'mic', text: 'Hello' }]
/**
 * Passing health at all switches off the early checks by start time and last words; the cases that
 * leave it out test those checks.
 */
const fine = { noAudio: false, stalled: false, daemonLost: false }

interface Situation extends Partial<ActiveSession> {
  segments?: typeof SAID
  heardAt?: number
}

/**
 * Banners without a countdown have no timeLeft, and the filter keeps that gap from adding a space
 * at the end.
 */
function bannerTexts({ segments = SAID, heardAt = NOW, ...more }: Situation) {
  const session = { id: 'm', title: 'Sync', startedAt: '2026-10-05T09:00:00Z', ...more }
  return bannersOf({ state: { recording: true, session }, segments }, false, heardAt, NOW, 'en')
    .map(({ about, text, timeLeft }) => [`${about}: ${text}`, timeLeft].filter(Boolean).join(' '))
    .join('\n')
}

// The patterns have no m flag, so ^ and $ stand for the whole text: /^$/ demands no banner at all,
// and as a dot matches no line break, /^silence: .*$/ also fails if a second banner follows.
// Countdowns round up: 124,100 ms read 2:05. A start at 09:09:40 is 20 s before NOW, still under
// the 25 s after which missing audio is reported.
test.each<[string, Situation, RegExp]>([
  ['all is well', { health: fine }, /^$/],
  [
    'only the microphone is recorded',
    { health: fine, systemAudioOk: false },
    /^system-audio: Recording mic-only/,
  ],
  [
    'another application uses the microphone',
    { micOk: false, micIssue: 'unavailable' },
    /^microphone: Couldn't open/,
  ],
  ['the microphone is off', { micOk: false }, /^microphone: Microphone permission is off/],
  [
    'the names of the speakers are missing',
    { health: fine, namesMissing: true },
    /^speakers: Speaker names are missing/,
  ],
  ['the silence has 125 s left', { silenceWrapAt: NOW + 124_100 }, /wrapping up in 2:05$/],
  ['the silence has 59 s left', { silenceWrapAt: NOW + 59_000 }, /wrapping up in 59s$/],
  ['the silence has run out', { silenceWrapAt: NOW - 5000 }, /wrapping up in 0s$/],
  ['nothing is heard', { health: { ...fine, noAudio: true } }, /^health: No audio/],
  ['nothing new is heard', { health: { ...fine, stalled: true } }, /^health: No new captions/],
  [
    'the countdown about the silence is shown already',
    { silenceWrapAt: NOW, health: { ...fine, stalled: true } },
    /^silence: .*$/,
  ],
  [
    'the local service is lost, which is more important than the silence',
    { health: { noAudio: true, stalled: true, daemonLost: true } },
    /^health: Ombrel's recorder isn't responding.*start a new one\.$/,
  ],
  [
    'the core has not checked the recording yet, and nothing was heard',
    { segments: [] },
    /^health: No audio/,
  ],
  [
    'the core has not checked the recording yet, and it has been quiet for long',
    { heardAt: NOW - 90_001 },
    /^health: No new captions/,
  ],
  [
    'the core has not checked the recording yet, and it has just begun',
    { segments: [], startedAt: '2026-10-05T09:09:40Z' },
    /^$/,
  ],
])('the banners when %s', (_, situation, expected) => expect(bannerTexts(situation)).toMatch(expected))
