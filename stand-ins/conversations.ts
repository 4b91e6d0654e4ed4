// Reads the sample meetings in conversations/. Such a file begins with the title, the language, and a line with the name and
// address of each other person. After that, each line has what one person says, with "me" for the user. An empty line is a pause,
// and {+5} stands for the date five working days from now.

import { readdirSync, readFileSync } from 'node:fs'

export interface Conversation {
  id: string
  title: string
  /** "en", "zh" or "mixed". */
  language: string
  people: Person[]
  utterances: Utterance[]
}

interface Person {
  name: string
  email: string
}

export interface Utterance {
  /** The speaker's name, or "me" for the user. */
  speaker: string
  /** The heading in the transcript: "mic" or "system", since the transcript only knows where the sound comes from. */
  label: string
  /** 0 for the microphone, 1 for the sound of the call. */
  channel: number
  startMs: number
  endMs: number
  text: string
}

const FOLDER = new URL('conversations/', import.meta.url)
const WORD_MS = 400
const CJK_CHARACTER_MS = 230
const TURN_GAP_MS = 1000
const PAUSE_MS = 3500
/** What somebody says for a longer time is split at the end of a sentence. */
const LONGEST_MS = 11_000

export function listConversations(): Conversation[] {
  return readdirSync(FOLDER)
    .filter((name) => name.endsWith('.txt'))
    .sort()
    .map((name) => parse(name.replace('.txt', ''), readFileSync(new URL(name, FOLDER), 'utf8')))
}

function parse(id: string, text: string): Conversation {
  const [head = '', ...body] = text.split('\n\n')
  const [title = '', language = '', ...people] = head.split('\n').map((line) => line.split(/: (.*)/))
  const turns = body.join('\n\n').trim().split('\n')
  return {
    id,
    title: title[1] ?? '',
    language: language[1] ?? '',
    people: people.map(([name = '', email = '']) => ({ name, email })),
    utterances: speak(turns),
  }
}

function speak(turns: string[]): Utterance[] {
  const utterances: Utterance[] = []
  let clock = TURN_GAP_MS
  for (const turn of turns) {
    if (!turn) {
      clock += PAUSE_MS
      continue
    }
    const [speaker = '', words = ''] = turn.split(/: (.*)/)
    const heard = speaker === 'me' ? { label: 'mic', channel: 0 } : { label: 'system', channel: 1 }
    for (const text of pieces(withDates(words))) {
      const endMs = clock + spokenMs(text)
      utterances.push({ speaker, ...heard, startMs: clock, endMs, text })
      clock = endMs + TURN_GAP_MS / 2
    }
    clock += TURN_GAP_MS / 2
  }
  return utterances
}

/** How long it takes to say a text. */
export function spokenMs(text: string): number {
  const characters = text.match(/\p{Script=Han}/gu)?.length ?? 0
  const words = text.match(/[\p{L}\p{N}'’-]+/gu)?.filter((word) => !/\p{Script=Han}/u.test(word)).length ?? 0
  return characters * CJK_CHARACTER_MS + words * WORD_MS
}

function pieces(turn: string): string[] {
  const found: string[] = []
  for (const { segment } of new Intl.Segmenter('en', { granularity: 'sentence' }).segment(turn)) {
    const last = found.at(-1)
    if (last && spokenMs(last + segment) < LONGEST_MS) found[found.length - 1] = last + segment
    else found.push(segment)
  }
  return found.map((piece) => piece.trim())
}

function withDates(text: string): string {
  const locale = /\p{Script=Han}/u.test(text) ? 'zh-CN' : 'en-US'
  return text.replace(/\{\+(\d+)\}/g, (_, days) =>
    workday(Number(days)).toLocaleDateString(locale, { month: 'long', day: 'numeric' }),
  )
}

/** An utterance in the form of a transcript. */
export function transcriptBlock({ label, startMs, endMs, text }: Omit<Utterance, 'channel'>): string {
  return `## ${label}  _(${clock(startMs)} – ${clock(endMs)})_\n\n${text}\n\n`
}

function clock(ms: number): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const seconds = Math.floor(ms / 1000)
  const hours = Math.floor(seconds / 3600)
  const rest = `${two(Math.floor(seconds / 60) % 60)}:${two(seconds % 60)}`
  return hours ? `${hours}:${rest}` : rest
}

/** The day that is `ahead` working days after today. */
export function workday(ahead: number): Date {
  const day = new Date()
  for (let left = ahead; left > 0; ) {
    day.setDate(day.getDate() + 1)
    if (day.getDay() % 6 !== 0) left--
  }
  return day
}
