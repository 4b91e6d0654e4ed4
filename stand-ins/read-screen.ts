// Tells what stands on the screen while a sample conversation is recorded, with all that a meeting's window has around it
// and what a reader of pictures makes of faces. It takes the arguments of the real helper.

import { listConversations } from './conversations.ts'
import { inStandIn, readJson } from './daemon/data-folder.ts'
import type { Playing } from './daemon/recorder.ts'
import { type Presentation, presentationOf } from './slides.ts'

/** A point of a slide appears after the one before. */
const POINT_MS = 2500
const BUTTONS = [
  'Mute',
  'Stop Video',
  'Participants (3)',
  'Chat',
  'Share Screen',
  'Record',
  'Reactions',
  'Leave',
]
const FACES = ['110e 02 000 dARES', 'DOERGOORSO', '8• 99298 M= 744:40', 'CO FIT#53']

const given = process.argv.slice(2)
console.log(JSON.stringify(look()))

function look(): object {
  const playing = readJson<Playing>(inStandIn('playing.json'))
  const conversation = listConversations().find(({ id }) => id === playing?.conversation)
  const shown = conversation && presentationOf(conversation)
  if (!playing || !shown || !(shown.isMeeting || given.includes('--front'))) return { error: 'no_window' }

  const now = (Date.now() - playing.since) * playing.pace
  const page = Math.max(
    0,
    shown.slides.findLastIndex(({ startMs }) => startMs <= now),
  )
  const { startMs, lines } = shown.slides[page]!
  const points = Math.min(lines.length, 2 + Math.max(0, Math.floor((now - startMs) / POINT_MS)))
  const hash = `${playing.conversation}/${page}/${points}`
  const window = {
    hash,
    window: shown.window,
    front_window: !shown.isMeeting,
    image: [1600, 1000],
    how: 'stand-in',
  }
  if (given[given.indexOf('--prev') + 1] === hash) return { ...window, unchanged: true }
  const names = conversation.people.map(({ name }) => name).filter((name) => name !== 'me')
  return {
    ...window,
    lines: [
      ...(shown.isMeeting ? surroundings(shown, names, page) : []),
      { t: shown.template, x: 0.06, y: 0.1, c: 0.97 },
      ...lines.slice(0, points).map((t, at) => ({ t, x: 0.08, y: 0.2 + at * 0.08, c: 0.94 })),
      { t: `${page + 1} / ${shown.slides.length}`, x: 0.78, y: 0.9, c: 0.9 },
    ],
  }
}

function surroundings({ window, presenter }: Presentation, names: string[], page: number): object[] {
  const clock = new Date().toTimeString().slice(0, 5)
  return [
    { t: window, x: 0.45, y: 0.02, c: 0.99 },
    { t: `You are viewing the screen of ${presenter}`, x: 0.36, y: 0.06, c: 0.95 },
    { t: clock, x: 0.94, y: 0.06, c: 0.9 },
    ...names.map((t, at) => ({ t, x: 0.86, y: 0.2 + at * 0.15, c: 0.93 })),
    ...names.map((_, at) => ({ t: FACES[(page + at) % FACES.length], x: 0.88, y: 0.14 + at * 0.15, c: 0.4 })),
    ...BUTTONS.map((t, at) => ({ t, x: 0.1 + at * 0.1, y: 0.965, c: 0.98 })),
  ]
}
