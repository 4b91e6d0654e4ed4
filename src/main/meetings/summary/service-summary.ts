// The summary that the local service's own note taker leaves in a meeting's folder. Its first versions wrote a text.

import { join } from 'node:path'

export function serviceSummaryPath(folder: string): string {
  return join(folder, 'meeting_summary.json')
}

export function plainSummaryPath(folder: string): string {
  return join(folder, 'meeting_summary.txt')
}
