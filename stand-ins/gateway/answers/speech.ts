// Reads what was said out of a prompt, sentence by sentence.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'

export interface Sentence {
  /** Who said it, as the transcript names them; empty in a plain text. */
  who: string
  /** When, as the transcript writes it ("12:03"); empty without times. */
  at: string
  text: string
  /** Who spoke before: usually the one who is addressed. */
  before: string
}

const BLOCK = /^## (.+?) {2}_\(([\d:]*).*\)_$/
const LINE = /^\[([\d:]+)\] ([^:]+): (.*)$/
const sentences = new Intl.Segmenter('en', { granularity: 'sentence' })

export function readSpeech(transcript: string): Sentence[] {
  const found: Sentence[] = []
  let who = ''
  let at = ''
  let before = ''

  function turn(speaker: string, time: string): void {
    if (speaker !== who) before = who
    who = speaker
    at = time
  }

  for (const line of transcript.split('\n')) {
    const head = BLOCK.exec(line)
    const spoken = LINE.exec(line)
    if (head) turn(head[1]!, head[2]!)
    if (spoken) turn(spoken[2]!, spoken[1]!)
    if (head || !line.trim()) continue
    for (const { segment } of sentences.segment(spoken?.[3] ?? line)) {
      if (segment.trim()) found.push({ who, at, text: segment.trim(), before })
    }
  }
  return found
}

/** What was read off the meeting's screen, line by line. */
export function readShown(prompt: string): Sentence[] {
  const [, block = ''] = /^SCREEN TEXT .*\n([\s\S]*?)\n\nTRANSCRIPT:$/m.exec(prompt) ?? []
  let at = ''
  return block.split('\n').flatMap((line) => {
    const [, time] = /^\[(\d+:\d\d)\]/.exec(line) ?? []
    at = time ?? at
    return time || !line ? [] : [{ who: '', at, text: line, before: '' }]
  })
}

export function isChinese(text: string): boolean {
  const characters = text.match(/\p{Script=Han}/gu)?.length ?? 0
  const words = text.match(/[a-z]+/gi)?.length ?? 0
  return characters > 2 * words
}

/** The language for an answer about this text. */
export function languageFor(text: string): InterfaceLanguage {
  return isChinese(text) ? 'zh' : 'en'
}

/** Whether a header names a person, not only the place that a voice came from. */
export function isNamed(who: string): boolean {
  return !/^(?:|you|speaker|others|room|mic|system)$/i.test(who)
}
