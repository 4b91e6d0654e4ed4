// What is worth keeping of the lines that stand on a meeting's screen: content that was not there a while ago.

import { FurnitureTracker, isAttendeeTile, isUiChrome } from '../../meetings/screen-furniture.ts'
import { isReadableScreenLine, lineKey } from '../../meetings/screen-text.ts'
import type { ScreenLine } from './screen-frame.ts'

/** Above and below lie the window's title and its buttons. */
const CONTENT = { top: 0.05, bottom: 0.93 }
const LEAST_CONFIDENCE = 0.3
/** A line that comes back later than this many frames is news again. */
const RECENT_FRAMES = 100
const MAX_SEEN = 5000
const FORGET_AFTER_FRAMES = 200

/** One reading of a meeting's screen owns one. */
export class NewLines {
  #attendees: string[]
  #furniture = new FurnitureTracker()
  /** In which frame each line stood last. */
  #seen = new Map<string, number>()
  #shown: string[] = []
  #frame = 0

  constructor(attendees: string[]) {
    this.#attendees = attendees
  }

  /** Takes in the next frame and answers those of its lines that are new. */
  take(lines: ScreenLine[]): string[] {
    this.#frame += 1
    const content = lines.filter((line) => this.#isContent(line))
    const keys = this.#furniture.observe(content)
    this.#shown = content.map(({ text }) => lineKey(text))
    const news = content.filter(({ text }) => keys.has(lineKey(text)) && this.#isNews(lineKey(text)))
    this.#forgetOld()
    return news.map(({ text }) => text)
  }

  /** The screen stands still: what it shows stays known. */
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
      !isUiChrome(text) &&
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
