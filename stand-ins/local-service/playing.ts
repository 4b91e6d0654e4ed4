import { setTimeout as wait } from 'node:timers/promises'
import type { Utterance } from '../conversations.ts'

const CAPTION_EVERY_MS = 350
const FASTEST_CAPTION_MS = 60

interface Listener {
  begins?(spoken: Utterance): void
  /** The words recognised so far of what is being said. */
  interim(channel: number, text: string): void
  utterance(spoken: Utterance): void
}

/**
 * Reports the utterances at their times. The meeting's clock runs `pace` times as fast as real time. Returns a function that
 * stops this. If somebody is in the middle of a sentence then, its first part is reported.
 */
export function play(
  utterances: Utterance[],
  clock: () => number,
  pace: number,
  listener: Listener,
): () => void {
  const stopped = new AbortController()
  const until = (ms: number) =>
    wait(Math.max(0, (ms - clock()) / pace), undefined, { signal: stopped.signal })
  let half: Utterance | null = null

  async function speak(utterance: Utterance): Promise<void> {
    const words = [...new Intl.Segmenter('zh', { granularity: 'word' }).segment(utterance.text)]
    const { startMs, endMs, text } = utterance
    await until(startMs)
    listener.begins?.(utterance)
    for (const step = Math.max(CAPTION_EVERY_MS, FASTEST_CAPTION_MS * pace); clock() + step < endMs; ) {
      await until(clock() + step)
      const heard = Math.floor((words.length * (clock() - startMs)) / (endMs - startMs))
      const soFar = text.slice(0, words[heard]?.index).trim()
      if (!soFar) continue
      half = { ...utterance, endMs: clock(), text: soFar }
      listener.interim(utterance.channel, soFar)
    }
    await until(endMs)
    half = null
    listener.utterance(utterance)
  }

  async function speakAll(): Promise<void> {
    for (const utterance of utterances) await speak(utterance)
  }

  speakAll().catch((error: Error) => {
    if (error.name !== 'AbortError') throw error
  })
  return () => {
    stopped.abort()
    if (half) listener.utterance(half)
  }
}
