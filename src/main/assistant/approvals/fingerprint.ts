import { createHash } from 'node:crypto'
import { inOneLine } from '../../../shared/text.ts'
import { isRecord } from '../../../shared/untrusted.ts'
import type { ToolCall } from '../turn.ts'

/**
 * Two calls that do the same thing have the same fingerprint: the order of fields, capitals and extra spaces don't
 * matter. Declined actions are stored by their fingerprint. If this function changes, they will be offered again.
 */
export function fingerprint({ name, args }: ToolCall): string {
  return createHash('sha1')
    .update(JSON.stringify([name, normalised(args)]))
    .digest('hex')
    .slice(0, 16)
}

function normalised(value: unknown): unknown {
  if (typeof value === 'string') return inOneLine(value).toLowerCase()
  if (Array.isArray(value)) return value.map(normalised)
  if (!isRecord(value)) return value
  const keys = Object.keys(value).sort()
  return Object.fromEntries(keys.map((key) => [key, normalised(value[key])]))
}
