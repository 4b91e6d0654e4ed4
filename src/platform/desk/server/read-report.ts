// Checks that a message from the browser is a report with the right fields.

import type { Report } from '../wire.ts'

/**
 * Apart from the lists and "any", these are the very words that typeof returns, so isOf can
 * compare them directly.
 */
type Field = 'number' | 'string' | 'boolean' | 'list' | 'list or absent' | 'any'

const SIZE = { width: 'number', height: 'number' } as const
const RECTANGLE = { x: 'number', y: 'number', ...SIZE } as const

/**
 * The compiler demands a row for each kind in Report, but the field names in a row are plain
 * strings that it doesn't compare.
 */
const FIELDS: { [Kind in Report['kind']]: Record<string, Field> } = {
  ask: { page: 'number', call: 'number', channel: 'string', args: 'list', absent: 'list or absent' },
  tell: { page: 'number', channel: 'string' },
  'page-opened': { page: 'number', window: 'number' },
  'page-finished': { page: 'number' },
  'page-error': { page: 'number', message: 'string' },
  'page-link': { page: 'number', url: 'string' },
  'page-leaving': { page: 'number', url: 'string' },
  focus: { window: 'number', focusChanges: 'number' },
  place: { window: 'number', ...RECTANGLE },
  'window-button': { window: 'number', button: 'string' },
  surroundings: { ...SIZE, scaleFactor: 'number', isDark: 'boolean', isOnline: 'boolean' },
  input: { x: 'number', y: 'number' },
  shortcut: { keys: 'string' },
  key: { key: 'string', isDown: 'boolean' },
  'menu-bar-icon': RECTANGLE,
  activate: {},
  quit: {},
  dialog: { dialog: 'number', answer: 'any' },
  notice: { notice: 'number', isClicked: 'boolean' },
  'errand-done': { errand: 'number', result: 'any' },
  'errand-failed': { errand: 'number', message: 'string' },
  copied: { text: 'string' },
}

/** Reads a report; null if the text isn't a valid one. */
export function readReport(text: string): Report | null {
  let report: unknown
  try {
    report = JSON.parse(text)
  } catch {
    return null
  }
  if (typeof report !== 'object' || report === null || !('kind' in report)) return null
  // Only own keys count. "constructor" is inherited by each object, so a plain lookup would find a
  // function without fields, and the report would pass.
  if (typeof report.kind !== 'string' || !Object.hasOwn(FIELDS, report.kind)) return null
  const fields = Object.entries(FIELDS[report.kind as Report['kind']])
  // A missing field reads as undefined, which only "any" and "list or absent" accept. Fields
  // without an entry aren't checked and stay in the result.
  const isWhole = fields.every(([name, field]) => isOf(field, (report as Record<string, unknown>)[name]))
  return isWhole ? (report as Report) : null
}

function isOf(field: Field, value: unknown): boolean {
  if (field === 'any' || (field === 'list or absent' && value === undefined)) return true
  // Both kinds of list end up here. What a list contains isn't checked, and null fails as a
  // number, string, boolean or list.
  return field.startsWith('list') ? Array.isArray(value) : typeof value === field
}
