/*
 * Checks the English summary line for no app, for one app with extra counts and for two apps at
 * once.
 */
import { expect, test } from 'vitest'
import type { MeetingAppWindows } from '../../../src/shared/contract/speakers.ts'
import { seenWindows } from './seen-windows.ts'

/**
 * The given counts are spread last and so replace the basic ones. onScreen is left out on purpose
 * of the basic ones, because a missing value and 0 give different lines.
 */
const app = (counts: Partial<MeetingAppWindows>): MeetingAppWindows => ({
  windows: 1,
  minimized: 0,
  collapsed: 0,
  nodes: 3,
  titles: [],
  ...counts,
})

test.each([
  [{}, 'no meeting app running'],
  [
    { 'us.zoom.xos': app({ windows: 2, nodes: 140, minimized: 1, onScreen: 0 }) },
    'Zoom: 2 windows, 140 nodes (1 minimized, 0 on screen)',
  ],
  [
    { 'org.example.Talk': app({}), 'com.apple.Safari': app({ collapsed: 1 }) },
    'Talk: 1 window, 3 nodes · Safari: 1 window, 3 nodes (1 not exposing content)',
  ],
])('one line sums up the windows that the check has found: %j', (windows, line) => {
  expect(seenWindows(windows, 'en')).toBe(line)
})
