// The recorder of the stand-in for the local service. It doesn't record anything, but writes a sample conversation into the
// meeting's folder, in real time or faster.

import { rmSync } from 'node:fs'
import { type Conversation, listConversations, spokenMs, type Utterance } from '../conversations.ts'
import { account, reportUsage } from './account.ts'
import { endAudioHelper, startAudioHelper } from './audio-helper.ts'
import { closeCallWindow, markSpeaker, openCallWindow, shareScreen } from './call-window.ts'
import { inStandIn, writeWhole } from './data-folder.ts'
import { log } from './log.ts'
import {
  appendToTranscript,
  changeRecord,
  createMeeting,
  type MeetingRecord,
  readRecord,
  writeSnapshotPage,
} from './meeting-files.ts'
import { play } from './playing.ts'

interface Recording {
  id: string
  record: MeetingRecord
  startedAt: number
  silenceSeconds: number
  silence?: NodeJS.Timeout
  /** False after the audio helper has ended. Then only the microphone is heard, and not the others in the call. */
  hearsCall: boolean
  listeners: Set<Listener>
  stopPlaying: () => void
}

export interface Listener {
  send: (event: unknown) => void
  end: () => void
}

export interface StartArguments {
  title?: string
  language?: string
  wiki?: string
  silence_timeout_secs?: number
  also_spoken?: string[]
  summary_language?: string
}

/** Which conversation is being played. The stand-ins that read the screen need this. */
export interface Playing {
  conversation: string
  /** In milliseconds since the epoch. */
  since: number
  pace: number
}

export const pace = Number(process.env.OMBREL_STAND_IN_PACE) || 1

/** The number of the microphone's channel. The other channel is the sound of the call. */
const MICROPHONE = 0

/** After this time, the next person who speaks shares their screen. */
const SHARED_FROM_MS = 20_000

let running: Recording | null = null
let played = 0

let freeMicrophone = () => {}

/** Sets the function that frees the microphone when a meeting begins. */
export function beforeMeetings(free: () => void): void {
  freeMicrophone = free
}

export function startRecording(wanted: StartArguments) {
  if (running) return { status: 'existing_session', session_id: running.id }
  freeMicrophone()
  const conversation = chooseConversation(wanted)
  const record: MeetingRecord = {
    title: wanted.title || 'Untitled meeting',
    started_at: new Date().toISOString(),
    status: 'recording',
    mode: 'native',
    language: wanted.language || 'en',
    also_spoken: wanted.also_spoken,
    summary_language: wanted.summary_language,
    wiki: wanted.wiki || 'work',
    participants: conversation?.people.map(({ name }) => name) ?? [],
  }
  const recording: Recording = {
    id: createMeeting(record),
    record,
    startedAt: Date.now(),
    silenceSeconds: wanted.silence_timeout_secs ?? 900,
    hearsCall: true,
    listeners: new Set(),
    stopPlaying: () => {},
  }
  running = recording
  log(`recording ${recording.id}, playing ${conversation?.id ?? 'nothing'}`)
  startAudioHelper(recording.id, () => {
    recording.hearsCall = false
  })
  listenForSilence(recording)
  if (conversation) speak(recording, conversation)
  return { status: 'recording', capture_mode: 'mic_and_system', session_id: recording.id }
}

/** The conversation with the same title as the meeting, or else the next one in its language. */
function chooseConversation({
  title,
  language = 'en',
  also_spoken = [],
}: StartArguments): Conversation | null {
  const all = listConversations()
  const named = process.env.OMBREL_STAND_IN_CONVERSATION
  if (named) return all.find((one) => one.id === named) ?? null
  const spoken = also_spoken.length ? 'mixed' : language.replace(/^yue/, 'zh').split('-')[0]
  const inLanguage = all.filter((one) => one.language === spoken)
  const fitting = inLanguage.length ? inLanguage : all.filter((one) => one.language === 'en')
  return all.find((one) => one.title === title) ?? fitting[played++ % fitting.length] ?? null
}

function speak(recording: Recording, conversation: Conversation): void {
  const begun = clockOf(recording)
  const playing: Playing = { conversation: conversation.id, since: Date.now(), pace }
  writeWhole(inStandIn('playing.json'), JSON.stringify(playing))
  const user = account()?.name || 'Me'
  // These times fit those of the transcript, even if the meeting is played faster than real time.
  const at = (ms: number) => recording.startedAt + begun + ms
  openCallWindow(
    conversation.people.map(({ name }) => name),
    user,
    at(0),
  )
  // In a meeting of only two people, nobody shares their screen.
  let isSharing = conversation.people.length < 2
  recording.stopPlaying = play(conversation.utterances, () => clockOf(recording) - begun, pace, {
    begins({ speaker, startMs }) {
      markSpeaker(speaker === 'me' ? user : speaker, at(startMs))
      if (isSharing || startMs < SHARED_FROM_MS || speaker === 'me') return
      isSharing = true
      shareScreen(speaker)
    },
    interim: (channel, text) => {
      if (channel === MICROPHONE || recording.hearsCall) tell(recording, { kind: 'interim', channel, text })
    },
    utterance: (spoken) => {
      markSpeaker(null, at(spoken.endMs))
      if (spoken.channel !== MICROPHONE && !recording.hearsCall) return
      hear(recording, { ...spoken, startMs: spoken.startMs + begun, endMs: spoken.endMs + begun })
    },
  })
}

/** The time since the beginning of the meeting, on a clock that runs at the chosen pace. */
function clockOf(recording: Recording): number {
  return (Date.now() - recording.startedAt) * pace
}

function hear(recording: Recording, spoken: Utterance): void {
  try {
    // The file is written first, since the application reads it as soon as it gets the event.
    appendToTranscript(recording.id, spoken)
  } catch (error) {
    log(`the transcript cannot be written: ${(error as Error).message}`, 'ERROR')
  }
  tell(recording, { kind: 'utterance', channel: spoken.channel })
  listenForSilence(recording)
}

function listenForSilence(recording: Recording): void {
  clearTimeout(recording.silence)
  const end = () => endRecording(`auto_silence_${recording.silenceSeconds}s`, 'auto_closed')
  recording.silence = setTimeout(end, (recording.silenceSeconds * 1000) / pace)
}

function tell(recording: Recording, event: unknown): void {
  for (const { send } of recording.listeners) send(event)
}

export function endRecording(reason: string, event = 'stopped'): void {
  const ended = takeRecording()
  if (!ended) return
  const closed = { status: 'closed', ended_at: new Date().toISOString(), ended_reason: reason } as const
  const record = changeRecord(ended.id, closed)
  if (record) writeSnapshotPage(ended.id, record)
  tell(ended, { kind: event })
  for (const { end } of ended.listeners) end()
  log(`ended ${ended.id}: ${reason}`)
  reportUsage(clockOf(ended) / 1000)
}

/** Forgets the running meeting without changing its record, which still says that it is being recorded. */
export function loseRecording(): void {
  for (const { end } of takeRecording()?.listeners ?? []) end()
}

function takeRecording(): Recording | null {
  const taken = running
  taken?.stopPlaying()
  rmSync(inStandIn('playing.json'), { force: true })
  clearTimeout(taken?.silence)
  endAudioHelper()
  if (taken) closeCallWindow()
  running = null
  return taken
}

export function activeMeeting() {
  if (!running) return null
  const { id, record, hearsCall } = running
  return {
    session_id: id,
    title: (readRecord(id) ?? record).title,
    started_at: record.started_at,
    language: record.language,
    system_audio_ok: hearsCall,
  }
}

/** Sends the events of the running meeting to a listener. Returns a function that stops this. */
export function listen(send: (event: unknown) => void, end: () => void): () => void {
  const listener = { send, end }
  const { listeners } = running!
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Lets the people in the meeting speak another language from now on. */
export function switchLanguage(language: string): void {
  if (!running || running.record.language === language) return
  running.record = { ...running.record, language }
  changeRecord(running.id, { language })
  const conversation = chooseConversation({ language })
  if (!conversation) return
  running.stopPlaying()
  speak(running, conversation)
}

/**
 * Adds a sentence of a test to the running meeting. The played conversation ends, since a person in it who speaks at the same moment
 * could be taken for the speaker.
 */
export function say(text: string, label: string): void {
  if (!running) throw new Error('No meeting is being recorded.')
  const endMs = clockOf(running)
  running.stopPlaying()
  markSpeaker(null, running.startedAt + endMs)
  const startMs = Math.max(0, endMs - spokenMs(text))
  hear(running, { speaker: label, label, channel: label === 'mic' ? 0 : 1, startMs, endMs, text })
}
