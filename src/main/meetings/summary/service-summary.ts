// The files in which the local service itself leaves a summary of a meeting. Its first versions wrote plain text.

import { join } from 'node:path'

export function serviceSummaryPath(folder: string): string {
  return join(folder, 'meeting_summary.json')
}

export function plainSummaryPath(folder: string): string {
  return join(folder, 'meeting_summary.txt')
}
