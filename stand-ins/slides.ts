import { existsSync, readFileSync } from 'node:fs'
import type { Conversation } from './conversations.ts'

// What is shown while a sample conversation is held: conversations/<name>.slides.md. It begins with the window that shows
// it ("front" for one that belongs to no meeting application), who presents and what stands on every slide. A slide shows
// from the words on that begin it, as in "[@Next, the price]"; its first line is its title.

export interface Presentation {
  window: string
  isMeeting: boolean
  presenter: string
  template: string
  slides: Slide[]
}

interface Slide {
  startMs: number
  lines: string[]
}

/** Null for a conversation in which nothing is shown. */
export function presentationOf({ id, utterances }: Conversation): Presentation | null {
  const file = new URL(`conversations/${id}.slides.md`, import.meta.url)
  if (!existsSync(file)) return null
  const [head = '', ...slides] = readFileSync(file, 'utf8').trim().split(/\n\n/)
  const {
    window,
    front,
    presenter = '',
    template = '',
  } = Object.fromEntries(head.split('\n').map((line) => line.split(/: ?(.*)/))) as Record<string, string>
  return {
    window: window ?? front ?? '',
    isMeeting: window !== undefined,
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
