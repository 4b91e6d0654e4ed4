// Finds the transcript in a prompt and splits it into sentences.

import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'

export interface Sentence {
  /** The speaker's name in the transcript; empty if the text isn't a transcript. */
  who: string
  /** The time in the transcript, such as "12:03"; empty if there is none. */
  at: string
  text: string
  /** The person who spoke before, and to whom the sentence is usually addressed. */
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

/** The lines of text that were read from the screen during the meeting. */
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

/** The language in which to answer a text. */
export function languageFor(text: string): InterfaceLanguage {
  return isChinese(text) ? 'zh' : 'en'
}

/** Whether a heading of the transcript names a person, and not only where the voice came from. */
export function isNamed(who: string): boolean {
  return !/^(?:|you|speaker|others|room|mic|system)$/i.test(who)
}
