// Changes single properties in the front matter of a page. Everything else there stays exactly as it was written, byte
// for byte.

import { splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { asItem, listOf, propertiesIn } from '../../shared/knowledge/front-properties.ts'

const UNIX_LINE_END = /(?<!\r)\n/

/** Gives a text the same line ends as `written`, which may come from a Windows program and have "\r\n" everywhere. */
export function withLineEndsOf(written: string, text: string): string {
  const isFromWindows = written.includes('\r\n') && !UNIX_LINE_END.test(written)
  return isFromWindows ? text.replace(new RegExp(UNIX_LINE_END, 'g'), '\r\n') : text
}

/** Changes the front matter of a page. Adds one to a page that has none, and removes it when it becomes empty. */
export function changeFront(page: string, change: (front: string) => string): string {
  const { head, front, body } = splitFrontmatter(page)
  const wanted = change(front)
  if (wanted === front) return page
  const written = front ? head : page
  const changed = withLineEndsOf(written, wanted)
  const lineEnd = withLineEndsOf(written, '\n')
  const start = head.indexOf('\n') + 1
  const [mark = ''] = /^\ufeff/.exec(page) ?? []
  if (!changed) return mark + body
  if (start === 0) return [`${mark}---`, changed, '---', '', body].join(lineEnd)
  const rest = front ? head.slice(start + front.length) : lineEnd + head.slice(start)
  return head.slice(0, start) + changed + rest + body
}

/** Replaces the value of a property, or adds the property at the end. Null removes it. */
export function withProperty(front: string, key: string, value: string | null): string {
  const property = propertiesIn(front, key)[0]
  if (value === null) return property ? withoutLines(front, property.start, property.end) : front
  if (!property) return withLines(front, `${key}: ${value}`)
  return `${front.slice(0, property.valueStart)} ${value}${front.slice(property.end)}`
}

/** Adds further lines to the end of a front matter. */
export function withLines(front: string, lines: string): string {
  return front ? `${front}\n${lines}` : lines
}

function withoutLines(front: string, start: number, end: number): string {
  const next = front.indexOf('\n', end)
  return next < 0
    ? front.slice(0, start).replace(/\r?\n$/, '')
    : front.slice(0, start) + front.slice(next + 1)
}

/**
 * Sets the items of a list. Items that it already has stay exactly as they are written, and so does the form of the
 * list.
 */
export function withItems(front: string, key: string, wanted: string[]): string {
  const property = propertiesIn(front, key)[0]
  if (!property) return withLines(front, `${key}: [${wanted.map(asItem).join(', ')}]`)
  const list = listOf(property)
  if (!list)
    throw new Error(`The ${key} of this page are not a list. Change them in the program that wrote them.`)
  const { lead, items, tail, mark, gap } = list
  const kept = items.filter(({ text }) => !text || wanted.includes(text))
  const added = wanted.filter((name) => items.every(({ text }) => text !== name))
  if (kept.length === items.length && added.length === 0) return front
  const all = [...kept, ...added.map((name) => ({ written: mark + asItem(name), gap }))]
  const written = all.map((item, place) => (place === 0 ? lead : item.gap) + item.written).join('')
  const value = all.length > 0 ? written + tail : ' []'
  return front.slice(0, property.valueStart) + value + front.slice(property.end)
}
