// Changes single properties of a page's front matter. All others stay as somebody wrote them, to the last byte.

import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { asItem, listOf, propertiesIn } from '../../shared/knowledge/front-properties.ts'

const PLAIN_END = /(?<!\r)\n/

/** A text whose lines end as those of what is `written` there: some programs end each with "\r\n". */
export function endedLike(written: string, text: string): string {
  const isOfWindows = written.includes('\r\n') && !PLAIN_END.test(written)
  return isOfWindows ? text.replace(new RegExp(PLAIN_END, 'g'), '\r\n') : text
}

/** The page with another front matter; one that is empty then goes, and a page that has none gets one. */
export function changeFront(page: string, change: (front: string) => string): string {
  const { head, front, body } = splitFrontmatter(page)
  const wanted = change(front)
  if (wanted === front) return page
  const written = front ? head : page
  const changed = endedLike(written, wanted)
  const lineEnd = endedLike(written, '\n')
  const start = head.indexOf('\n') + 1
  const [mark = ''] = /^\ufeff/.exec(page) ?? []
  if (!changed) return mark + body
  if (start === 0) return [`${mark}---`, changed, '---', '', body].join(lineEnd)
  const rest = front ? head.slice(start + front.length) : lineEnd + head.slice(start)
  return head.slice(0, start) + changed + rest + body
}

/** Replaces a property where it stands; one that is new goes to the end. Null removes it. */
export function withProperty(front: string, key: string, value: string | null): string {
  const property = propertiesIn(front, key)[0]
  if (value === null) return property ? withoutLines(front, property.start, property.end) : front
  if (!property) return withLines(front, `${key}: ${value}`)
  return `${front.slice(0, property.valueStart)} ${value}${front.slice(property.end)}`
}

/** The front matter with further properties. */
export function withLines(front: string, lines: string): string {
  return front ? `${front}\n${lines}` : lines
}

function withoutLines(front: string, start: number, end: number): string {
  const next = front.indexOf('\n', end)
  return next < 0
    ? front.slice(0, start).replace(/\r?\n$/, '')
    : front.slice(0, start) + front.slice(next + 1)
}

/** Gives a list these items. Those that it has already stay as they are written, and so does the form of the list. */
export function withItems(front: string, key: string, wanted: string[]): string {
  const property = propertiesIn(front, key)[0]
  if (!property) return withLines(front, `${key}: [${wanted.map(asItem).join(', ')}]`)
  const list = listOf(property)
  if (!list)
    throw new Error(`The ${key} of this page are no list. Change them in the program that wrote them.`)
  const { lead, items, tail, mark, gap } = list
  const kept = items.filter(({ text }) => !text || wanted.includes(text))
  const added = wanted.filter((name) => items.every(({ text }) => text !== name))
  if (kept.length === items.length && added.length === 0) return front
  const all = [...kept, ...added.map((name) => ({ written: mark + asItem(name), gap }))]
  const written = all.map((item, place) => (place === 0 ? lead : item.gap) + item.written).join('')
  const value = all.length > 0 ? written + tail : ' []'
  return front.slice(0, property.valueStart) + value + front.slice(property.end)
}
