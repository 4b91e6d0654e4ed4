// Dictation for the stand-in of the local service. It doesn't hear anybody, but transcribes sample sentences.

import { randomUUID } from 'node:crypto'
import { spokenMs, type Utterance } from '../conversations.ts'
import { DICTATED } from '../dictated.ts'
import { MACHINE_LANGUAGE } from '../machine-language.ts'
import { json, type Routes } from '../serving.ts'
import { play } from './playing.ts'
import { activeMeeting, beforeMeetings, type Listener, pace } from './recorder.ts'

const PAUSE_MS = 600

interface Dictation {
  id: string
  said: string[]
  /** The beginning of a sentence that is still being spoken. If the dictation ends now, it is part of the text. */
  half: string
  listeners: Set<Listener>
  stopPlaying: () => void
}

let running: Dictation | null = null

function begin(language: string): Dictation {
  const dictation: Dictation = {
    id: randomUUID(),
    said: [],
    half: '',
    listeners: new Set(),
    stopPlaying: () => {},
  }
  // In this case the test decides what is said.
  if (process.env.OMBREL_STAND_IN_CONVERSATION === 'none') return dictation
  const startedAt = Date.now()
  dictation.stopPlaying = play(spoken(language), () => (Date.now() - startedAt) * pace, pace, {
    interim: (_channel, text) => hear(dictation, text, false),
    utterance: ({ text }) => hear(dictation, text, true),
  })
  return dictation
}

let dictations = 0

/**
 * The sample sentences with their times. For users who speak both languages, Chinese and English take turns, beginning with that
 * of the machine.
 */
function spoken(language: string): Utterance[] {
  const isOther = dictations++ % 2 === 1
  const spokenNow = language.startsWith('zh') && isOther !== (MACHINE_LANGUAGE === 'zh') ? 'zh' : 'en'
  let endMs = 0
  return DICTATED.map((sentence) => {
    const text = sentence[spokenNow]
    const startMs = endMs + PAUSE_MS
    endMs = startMs + spokenMs(text)
    return { speaker: 'me', label: 'mic', channel: 0, startMs, endMs, text }
  })
}

function hear(dictation: Dictation, text: string, isWhole: boolean): void {
  dictation.half = isWhole ? '' : text
  if (isWhole) dictation.said.push(text)
  tell(dictation, isWhole ? { type: 'final', text, full_text: textOf(dictation) } : { type: 'partial', text })
}

function tell({ listeners }: Dictation, event: unknown): void {
  for (const { send } of listeners) send(event)
}

function textOf({ said, half }: Dictation): string {
  return [...said, half].filter(Boolean).join(' ')
}

/** Ends the running dictation and returns its text. The listeners get a last event, if one is given. */
function end(lastEvent?: (text: string) => unknown): string {
  const ended = running
  if (!ended) return ''
  running = null
  ended.stopPlaying()
  const text = textOf(ended)
  if (lastEvent) tell(ended, lastEvent(text))
  for (const listener of ended.listeners) listener.end()
  return text
}

const stoppedByItself = (text: string) => ({ type: 'stopped', full_text: text })

// A meeting needs the microphone, so it ends the dictation.
beforeMeetings(() => end(stoppedByItself))

const refused = (error: string) => json({ error }, 409)

export const dictationRoutes: Routes = {
  // The real local service prepares the microphone here.
  'POST /v1/dictation/arm': () => json({ ok: true }),
  'POST /v1/dictation/start': ({ fields }) => {
    if (activeMeeting()) return refused('meeting_active')
    if (running) return refused('dictation_active')
    running = begin(String(fields.language ?? 'en'))
    return json({ session_id: running.id })
  },
  'GET /v1/dictation/stream': () => {
    if (!running) return refused('no_dictation')
    const { listeners } = running
    return {
      events(send, end) {
        const listener = { send, end }
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    }
  },
  'POST /v1/dictation/stop': ({ fields }) =>
    running && running.id === fields.session_id ? json({ full_text: end() }) : refused('no_dictation'),

  // With these requests, a test dictates words and ends the dictation.
  'GET /stand-in/dictation': () => json({ isFollowed: Boolean(running?.listeners.size) }),
  'POST /stand-in/dictate': ({ fields }) => {
    if (running) hear(running, String(fields.text), fields.isWhole === true)
    return json({ ok: true })
  },
  'POST /stand-in/end-dictation': ({ fields }) => {
    end(fields.message ? () => ({ type: 'error', message: fields.message }) : stoppedByItself)
    return json({ ok: true })
  },
}
