import { onlyText, record } from '../../shared/untrusted.ts'

const MAX_DEPTH = 4
const HEAD_FIELDS = ['title', 'point', 'text', 'name', 'item', 'question', 'decision']

/**
 * Returns the summary in a model's reply as Markdown. The model is asked for one text but sometimes sends sections,
 * lists or objects. Returns an empty text when there is nothing but headings and dashes.
 */
export function summaryText(value: unknown): string {
  const markdown = render(value, 0).trim()
  const words = markdown
    .replace(/^#.*$/gm, '')
    .replace(/^[-*]\s*/gm, '')
    .replace(/[-–—]/g, '')
  return words.trim() && markdown
}

function render(value: unknown, depth: number): string {
  if (depth > MAX_DEPTH) return ''
  if (typeof value === 'string') return value.trim()
  if (typeof value === 'number' || typeof value === 'boolean') return String(value)
  if (Array.isArray(value)) return bullets(value, depth)
  return Object.entries(record(value))
    .map(([key, content]) => ({ key, text: render(content, depth + 1) }))
    .filter(({ text }) => text)
    .map(({ key, text }) => `${'#'.repeat(Math.min(2 + depth, 4))} ${heading(key)}\n\n${text}`)
    .join('\n\n')
}

function heading(key: string): string {
  return key.replace(/[_-]+/g, ' ').replace(/^[#\s]+/, '')
}

function bullets(items: unknown[], depth: number): string {
  return items
    .map((item) => bullet(item, depth))
    .filter(Boolean)
    .join('\n')
}

function bullet(item: unknown, depth: number): string {
  if (item === null || item === undefined) return ''
  if (Array.isArray(item)) return indented(render(item, depth + 1))
  if (typeof item !== 'object') return String(item).trim() && `- ${String(item).trim()}`
  const fields = record(item)
  const head = HEAD_FIELDS.map((name) => onlyText(fields[name])).find((text) => text?.trim())
  if (!head) return indented(render(item, depth + 1))
  const details = Object.values(fields)
    .filter((value) => value && value !== head)
    .map((value) => render(value, depth + 1).replace(/\n/g, ' '))
    .filter(Boolean)
  return `- ${head.trim()}${details.length ? ` — ${details.join('; ')}` : ''}`
}

function indented(text: string): string {
  return text.replace(/^/gm, '  ').trimEnd()
}
