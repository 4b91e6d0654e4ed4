// Recognises lines on a meeting's screen that belong to the application or the frame of the slides, and not to the
// content.

import { lineKey, normalizeLine } from '../../meetings/screen-text-file.ts'

// Labels of the meeting applications' controls, in English, simplified and traditional Chinese.
const UI_WORDS = new Set([
  ...['mute', 'unmute', 'muted', 'start video', 'stop video', 'share screen', 'share', 'stop share'],
  ...['participants', 'chat', 'reactions', 'record', 'recording', 'leave', 'end', 'end meeting', 'more'],
  ...['view', 'gallery view', 'speaker view', 'apps', 'whiteboards', 'notes', 'polls', 'captions'],
  ...['show captions', 'raise hand', 'security', 'invite', 'host', 'co-host', 'you', 'me', 'speaking'],
  ...['is speaking', 'audio', 'video', 'settings', 'meeting chat', 'everyone', 'to', 'type message here'],
  ...['type a message', 'send'],
  ...['静音', '解除静音', '取消静音', '开启视频', '停止视频', '共享屏幕', '共享', '停止共享', '参会者'],
  ...['参与者', '聊天', '表情', '反应', '录制', '录制中', '离开', '结束', '结束会议', '更多', '视图'],
  ...['宫格视图', '演讲者视图', '应用', '白板', '字幕', '举手', '安全', '邀请', '主持人', '联席主持人'],
  ...['我', '正在讲话', '正在发言', '正在说话', '发送', '输入消息'],
  ...['靜音', '解除靜音', '開啟視訊', '停止視訊', '共享畫面', '參會者', '參與者', '錄製', '離開'],
  ...['結束會議', '檢視', '舉手', '正在說話', '發送', '輸入訊息'],
])

const UI_SHAPES = [
  /^\d{1,2}:\d{2}(?::\d{2})?$/, // a clock
  /^\d+(?:\s*\/\s*\d+)?$/, // a number, or the page of a slide
  /^[⌘⌥⇧⌃]+\s*\w$/, // a shortcut
  /^\d+\s*(?:participants?|人)$/,
]

/** Whether a line is a label, a clock or a counter of the application itself. */
export function isControlLabel(text: string): boolean {
  const line = normalizeLine(text)
    .replace(/(?<![.:…])[.:…]+$/, '')
    .toLowerCase()
  const label = line
    .replace(/\s*[(（][^()（）]*[)）]\s*$/, '')
    .replace(/\s*(?<![⌘⌥⇧⌃])[⌘⌥⇧⌃]+[a-z0-9]+\s*$/, '')
  return !line || UI_WORDS.has(label) || UI_SHAPES.some((shape) => shape.test(line))
}

const MAX_TILE_REMARK = 24

/**
 * Whether a line is the name below a participant's picture, maybe with a role or a short status, such as "Lena Vogel
 * (Host)".
 */
export function isAttendeeTile(text: string, attendees: string[]): boolean {
  const line = normalizeLine(text).toLowerCase()
  return attendees.some((attendee) => {
    const name = normalizeLine(attendee).toLowerCase()
    if (name.length < 2 || !line.startsWith(name)) return false
    const remark = line.slice(name.length)
    return !remark || (/^[\s,，(（:：-]/.test(remark) && remark.length <= MAX_TILE_REMARK)
  })
}

export interface PlacedLine {
  text: string
  /** The place in the window, from 0 to 1. */
  x: number
  y: number
}

const PAGE_TURN_LINES = 4
const SAME_PLACE = 0.015
const TURNS_UNTIL_FIXED = 2
const MAX_TRACKED = 4000
const FORGET_AFTER_FRAMES = 200

/**
 * Finds lines that keep their place while the page around them changes, such as a title in the template of the slides,
 * a footer or a logo. While the screen doesn't change, nothing can be said about its lines. There is one tracker for
 * each reading of a screen.
 */
export class FixedLineTracker {
  #tracked = new Map<string, { x: number; y: number; survivals: number; lastFrame: number }>()
  #previous = new Set<string>()
  #frame = 0

  /** Takes the lines of the next frame and returns the keys of those that are content. */
  observe(lines: PlacedLine[]): Set<string> {
    this.#frame += 1
    const places = new Map(lines.map((line) => [lineKey(line.text), line]))
    const isPageTurn = isTurned(this.#previous, places)
    const content = new Set<string>()
    for (const [key, { x, y }] of places) {
      const known = this.#tracked.get(key)
      const stayed = known && Math.abs(known.x - x) < SAME_PLACE && Math.abs(known.y - y) < SAME_PLACE
      const survived = isPageTurn && this.#previous.has(key) ? 1 : 0
      const line = stayed
        ? { ...known, survivals: known.survivals + survived, lastFrame: this.#frame }
        : { x, y, survivals: 0, lastFrame: this.#frame }
      this.#tracked.set(key, line)
      if (line.survivals < TURNS_UNTIL_FIXED) content.add(key)
    }
    this.#forgetOld()
    this.#previous = new Set(places.keys())
    return content
  }

  #forgetOld(): void {
    if (this.#tracked.size <= MAX_TRACKED) return
    for (const [key, { lastFrame }] of this.#tracked)
      if (lastFrame < this.#frame - FORGET_AFTER_FRAMES) this.#tracked.delete(key)
  }
}

/** Whether another page is shown, which means that at most half of the lines are still there. */
function isTurned(before: Set<string>, now: Map<string, unknown>): boolean {
  const smaller = Math.min(before.size, now.size)
  const shared = [...now.keys()].filter((key) => before.has(key)).length
  return smaller >= PAGE_TURN_LINES && shared <= smaller / 2
}
