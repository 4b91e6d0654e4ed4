// Picks from the text on a meeting's screen what is worth keeping: content that was not there a while ago.

import { isReadableScreenLine, lineKey } from '../../meetings/screen-text-file.ts'
import { FixedLineTracker, isAttendeeTile, isControlLabel } from './application-lines.ts'
import type { ScreenLine } from './screen-frame.ts'

/** The part of the window, from 0 (top) to 1 (bottom), that holds content. The title and the buttons lie outside. */
const CONTENT = { top: 0.05, bottom: 0.93 }
const LEAST_CONFIDENCE = 0.3
/** A line that comes back after more than this many frames counts as new again. */
const RECENT_FRAMES = 100
const MAX_SEEN = 5000
const FORGET_AFTER_FRAMES = 200

/** Remembers which lines a meeting's screen has shown. There is one for each reading of a screen. */
export class NewLines {
  #attendees: string[]
  #fixed = new FixedLineTracker()
  /** The number of the frame in which each line was last on the screen. */
  #seen = new Map<string, number>()
  #shown: string[] = []
  #frame = 0

  constructor(attendees: string[]) {
    this.#attendees = attendees
  }

  /** Takes the next frame and returns those of its lines that are new. */
  take(lines: ScreenLine[]): string[] {
    this.#frame += 1
    const content = lines.filter((line) => this.#isContent(line))
    const keys = this.#fixed.observe(content)
    this.#shown = content.map(({ text }) => lineKey(text))
    const news = content.filter(({ text }) => keys.has(lineKey(text)) && this.#isNews(lineKey(text)))
    this.#forgetOld()
    return news.map(({ text }) => text)
  }

  /** The screen has not changed, so its lines count as shown in this frame, too. */
  stay(): void {
    this.#frame += 1
    for (const key of this.#shown) this.#seen.set(key, this.#frame)
  }

  #isContent({ text, y, confidence }: ScreenLine): boolean {
    return (
      y >= CONTENT.top &&
      y <= CONTENT.bottom &&
      confidence >= LEAST_CONFIDENCE &&
      isReadableScreenLine(text) &&
      !isControlLabel(text) &&
      !isAttendeeTile(text, this.#attendees)
    )
  }

  #isNews(key: string): boolean {
    const last = this.#seen.get(key)
    this.#seen.set(key, this.#frame)
    return last === undefined || this.#frame - last > RECENT_FRAMES
  }

  #forgetOld(): void {
    if (this.#seen.size <= MAX_SEEN) return
    for (const [key, last] of this.#seen) if (last < this.#frame - FORGET_AFTER_FRAMES) this.#seen.delete(key)
  }
}
