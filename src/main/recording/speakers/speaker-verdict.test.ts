/*
 * Checks the sentence that explains to the user why names show or don't, and the hiding of browser
 * titles. Each case changes a few findings of a working Zoom meeting, `inMeeting`, and compares
 * the beginning or a part of the answer. `verdictOf` returns at the first reason that applies, so
 * a case must leave the earlier ones out.
 */
import { expect, test } from 'vitest'
import type { MeetingAppWindows } from '../../../shared/contract/speakers.ts'
import { type Findings, verdictOf, withoutPrivateTitles } from './speaker-verdict.ts'

const ZOOM = 'us.zoom.xos'
/**
 * The title makes this a meeting. The 400 nodes don't, because their number is ignored for Zoom;
 * that is why the case with the titles "Zoom" and "Chats" ends without a meeting.
 */
const window: MeetingAppWindows = {
  windows: 1,
  minimized: 0,
  collapsed: 0,
  nodes: 400,
  titles: ['Zoom Meeting'],
}
const inMeeting: Findings = {
  isAllowed: true,
  running: [ZOOM],
  windows: { [ZOOM]: window },
  dump: [],
  names: [],
  lastHeard: null,
}
/**
 * Replaces both `running` and `windows`, so that the two name the same application.
 */
const showing = (changes: Partial<MeetingAppWindows>, app = ZOOM) => ({
  running: [app],
  windows: { [app]: { ...window, ...changes } },
})

// The first case also has nothing running, which shows that the permission is looked at first. A
// window on screen that isn't reported points to a stale permission, except for browsers. With no
// reports at all, "all have no windows" holds trivially and gives the answer for no open window. A
// marker in the dump without any resolved name means that the labels have changed.
test.each<[string, Partial<Findings>, RegExp]>([
  ['the permission is missing', { isAllowed: false, running: [] }, /^Accessibility is not granted/],
  ['nothing runs', { running: [] }, /^No meeting app is running right now \(Zoom, /],
  [
    'the permission went stale',
    showing({ windows: 0, onScreen: 2 }),
    /^Zoom has a window on screen but shows/,
  ],
  [
    'a browser has other windows',
    showing({ windows: 0, onScreen: 2 }, 'com.apple.Safari'),
    /^Safari is running but/,
  ],
  ['nothing was reported yet', { windows: {} }, /^Zoom is running but has no window open/],
  ['the window is minimized', showing({ minimized: 1 }), /^The meeting window is minimized/],
  [
    'the window is a floating mini-window',
    showing({ collapsed: 1 }),
    /^Zoom is open but its window shows Ombrel almost/,
  ],
  [
    'Zoom is open without a call',
    showing({ titles: ['Zoom', 'Chats'] }),
    /^Zoom is open but no meeting window is showing \("Zoom", "Chats"\)/,
  ],
  [
    'another application has no titles',
    showing({ titles: [], nodes: 9 }, 'org.jitsi.Meet'),
    /^Meet .*\(no titled windows\)/,
  ],
  [
    'somebody spoke a while ago',
    { lastHeard: { names: ['Ana', 'Ben'], minutesAgo: 2 } },
    /^Working — nobody is speaking at this moment; last heard Ana, Ben 2 min ago\.$/,
  ],
  ['nobody has spoken', {}, /^The meeting window is visible, and nobody is marked/],
  [
    'one participant is there',
    { dump: ['[AXCell] Ana, audio muted'] },
    /^The meeting window is visible with 1 participant row, and/,
  ],
  [
    'two participants are there',
    { dump: ['Ana, Video on', '[AXCell] 麦克风'] },
    /with 2 participant rows, and/,
  ],
  [
    'the labels have changed',
    { dump: ['[AXCell] Ana talking'] },
    /^Speaking markers exist but none resolved/,
  ],
  [
    'everything works',
    { dump: ['[AXCell] Ana talking'], names: ['Ana', 'Ben'] },
    /^Working — currently speaking: Ana, Ben\.$/,
  ],
])('what the user is told when %s', (_, found, expected) =>
  expect(verdictOf({ ...inMeeting, ...found })).toMatch(expected),
)

test('a Chinese reader gets the same answer in Chinese', () => {
  // The same findings as in the last case above, so that the language alone changes the words and
  // the separator between names.
  const found = { ...inMeeting, dump: ['[AXCell] Ana talking'], names: ['Ana', 'Ben'] }
  expect(verdictOf(found, 'zh')).toBe('工作正常——正在说话：Ana、Ben。')
})

test('the titles of other browser windows stay private', () => {
  // The second title contains "meeting" and stays readable. Zoom's window comes back unchanged,
  // since titles are replaced for browsers alone.
  const titles = ['Divorce lawyers near me', 'Weekly meeting']
  const { windows } = showing({ titles }, 'com.google.Chrome')
  expect(withoutPrivateTitles({ ...windows, [ZOOM]: window })).toEqual({
    'com.google.Chrome': { ...window, titles: ['…', 'Weekly meeting'] },
    [ZOOM]: window,
  })
})
