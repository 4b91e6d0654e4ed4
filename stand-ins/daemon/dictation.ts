/*
 * Plays fixed sentences as if they were being dictated. Start creates the one running dictation,
 * stream attaches listeners to it, and stop takes it away and answers the whole text. Partial
 * texts only go to the listeners, while finished sentences are also kept in `said`, from which the
 * full text is joined.
 */
import { randomUUID } from 'node:crypto'
import { spokenMs, type Utterance } from '../conversations.ts'
import { json, type Routes } from '../serving.ts'
import { play } from './playing.ts'
import { activeMeeting, type Listener, pace } from './recorder.ts'

// Dictation hears nobody either: whoever dictates says these sentences, with the noises that people make.

const SENTENCES = {
  en: [
    'Um, the offer for Harborline is, uh, on its way.',
    'You have it by noon, call me if anything is missing.',
  ],
  zh: ['嗯，给海港的报价已经发出了。', '你中午之前就能收到，有问题随时找我。'],
}
const PAUSE_MS = 600

interface Dictation {
  id: string
  said: string[]
  listeners: Set<Listener>
  stopPlaying: () => void
}

let running: Dictation | null = null

function begin(language: string): Dictation {
  // `stopPlaying` is empty at first, because the callbacks given to `play` need the dictation
  // before `play` has returned.
  const dictation: Dictation = { id: randomUUID(), said: [], listeners: new Set(), stopPlaying: () => {} }
  const startedAt = Date.now()
  const tell = (event: unknown) => {
    for (const { send } of dictation.listeners) send(event)
  }
  dictation.stopPlaying = play(spoken(language), () => (Date.now() - startedAt) * pace, pace, {
    interim: (_channel, text) => tell({ type: 'partial', text }),
    utterance({ text }) {
      dictation.said.push(text)
      // A listener that joins late gets no earlier events, but `full_text` still holds all
      // sentences so far.
      tell({ type: 'final', text, full_text: dictation.said.join(' ') })
    },
  })
  return dictation
}

/**
 * Lays the sentences end to end, each after a pause. If the first takes 2000 ms, it runs from 600
 * to 2600 and the second starts at 3200.
 */
function spoken(language: string): Utterance[] {
  let endMs = 0
  return SENTENCES[language.startsWith('zh') ? 'zh' : 'en'].map((text) => {
    const startMs = endMs + PAUSE_MS
    endMs = startMs + spokenMs(text)
    return { label: 'mic', channel: 0, startMs, endMs, text }
  })
}

const refused = (error: string) => json({ error }, 409)

export const dictationRoutes: Routes = {
  // The real service gets its microphone ready; here there is nothing to prepare.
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
  'POST /v1/dictation/stop': ({ fields }) => {
    // A wrong session id is refused and leaves the running dictation untouched.
    if (!running || running.id !== fields.session_id) return refused('no_dictation')
    const { said, listeners, stopPlaying } = running
    running = null
    stopPlaying()
    for (const { end } of listeners) end()
    return json({ full_text: said.join(' ') })
  },
}
