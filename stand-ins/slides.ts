// Reads the slides that are shown during a sample conversation, from conversations/<name>.slides.md. The file begins with the
// presenter and the text on every slide. If no meeting application shows the slides, "front" is the title of their window.
// Each slide begins with the words at which it appears, as in "[@Next, the price]", followed by its title and its points.

import { existsSync, readFileSync } from 'node:fs'
import { textIn } from '../src/shared/interface-language.ts'
import { languageOfText } from '../src/shared/words/language-of-text.ts'
import type { Conversation } from './conversations.ts'

interface Presentation {
  window: string
  isMeeting: boolean
  presenter: string
  template: string
  slides: { startMs: number; lines: string[] }[]
}

/** The slides of a conversation; null if it has none. */
export function presentationOf({ id, title, utterances }: Conversation): Presentation | null {
  const file = new URL(`conversations/${id}.slides.md`, import.meta.url)
  if (!existsSync(file)) return null
  const [head = '', ...slides] = readFileSync(file, 'utf8').trim().split(/\n\n/)
  const { front, presenter, template } = Object.fromEntries(
    head.split('\n').map((line) => line.split(/: ?(.*)/)),
  )
  return {
    // No application is named, since the call may be in any, or in none.
    window: front ?? title,
    isMeeting: front === undefined,
    presenter,
    template,
    slides: slides.map((slide) => {
      const [cue = '', ...lines] = slide.split('\n')
      const said = utterances.find(({ text }) => text.includes(cue.slice(2, -1)))
      if (!said) throw new Error(`Nobody says ${cue} in ${id}.`)
      return { startMs: said.startMs, lines }
    }),
  }
}

/** The points of a slide appear one after the other, with this time between them. */
const POINT_MS = 2500
const BUTTONS = [
  ...['Mute', 'Stop Video', 'Participants (3)', 'Chat'],
  ...['Share Screen', 'Record', 'Reactions', 'Leave'],
]
/** Texts that text recognition finds by mistake in the picture of a face. */
const FACES = ['110e 02 000 dARES', 'DOERGOORSO', '8• 99298 M= 744:40', 'CO FIT#53']

/**
 * The text in the meeting's window at a moment of the conversation, including what is around the slide; null if there is none.
 */
export function screenAt(conversation: Conversation, now: number, mayReadFront = false) {
  const shown = presentationOf(conversation)
  if (!shown || !(shown.isMeeting || mayReadFront)) return null
  const page = Math.max(
    0,
    shown.slides.findLastIndex(({ startMs }) => startMs <= now),
  )
  const { startMs, lines } = shown.slides[page]!
  const points = Math.min(lines.length, 2 + Math.max(0, Math.floor((now - startMs) / POINT_MS)))
  const names = conversation.people.map(({ name }) => name)
  return {
    hash: `${conversation.id}/${page}/${points}`,
    window: shown.window,
    front_window: !shown.isMeeting,
    image: [1600, 1000],
    how: 'stand-in',
    lines: [
      ...(shown.isMeeting ? surroundings(shown, names, page) : []),
      { t: shown.template, x: 0.06, y: 0.1, c: 0.97 },
      ...lines.slice(0, points).map((t, at) => ({ t, x: 0.08, y: 0.2 + at * 0.08, c: 0.94 })),
      { t: `${page + 1} / ${shown.slides.length}`, x: 0.78, y: 0.9, c: 0.9 },
    ],
  }
}

function surroundings({ window, presenter, template }: Presentation, names: string[], page: number) {
  const clock = new Date().toTimeString().slice(0, 5)
  const sharing = textIn(languageOfText(template), {
    en: `You are viewing the screen of ${presenter}`,
    zh: `正在观看 ${presenter} 的屏幕`,
  })
  return [
    { t: window, x: 0.45, y: 0.02, c: 0.99 },
    { t: sharing, x: 0.36, y: 0.06, c: 0.95 },
    { t: clock, x: 0.94, y: 0.06, c: 0.9 },
    ...names.map((t, at) => ({ t, x: 0.86, y: 0.2 + at * 0.15, c: 0.93 })),
    ...names.map((_, at) => ({ t: FACES[(page + at) % FACES.length], x: 0.88, y: 0.14 + at * 0.15, c: 0.4 })),
    ...BUTTONS.map((t, at) => ({ t, x: 0.1 + at * 0.1, y: 0.965, c: 0.98 })),
  ]
}
