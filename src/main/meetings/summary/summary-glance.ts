import type { MeetingListItem } from '../../../shared/contract/meetings.ts'
import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { clip } from '../../../shared/text.ts'
import { record, trimmed } from '../../../shared/untrusted.ts'
import { readJson } from '../../foundation/read-text.ts'
import { isUnderWay } from '../../foundation/running-work.ts'
import { serviceSummaryPath } from './service-summary.ts'
import { readSummaryFile } from './summary-file.ts'

const PREVIEW_CHARS = 140

/**
 * Returns what lists show of a meeting's summary. This is faster than `resolveSummary`, which considers all summaries
 * that a meeting may have.
 */
export function summaryGlance(id: string, folder: string): Pick<MeetingListItem, 'summaryState' | 'preview'> {
  const stored = readSummaryFile(folder) ?? {}
  if (stored.tooShort === true) return { summaryState: 'tooShort' }
  const own = preview(stored.summary)
  if (own) return { summaryState: stored.draft === true ? 'draft' : 'ready', ...own }
  const service = preview(record(readJson(serviceSummaryPath(folder))).summary)
  if (service) return { summaryState: 'ready', ...service }
  return { summaryState: isUnderWay('summary', id) ? 'writing' : 'none' }
}

/** Returns the first line of a summary that says something, or null when there is no summary at all. */
function preview(summary: unknown): { preview?: string } | null {
  const markdown = trimmed(summary)
  if (!markdown) return null
  for (const line of markdown.split('\n')) {
    const text = stripAnchors(line)
      .trim()
      .replace(/^[-*]\s+/, '')
      .replaceAll('**', '')
    if (text && !/^(?:#|<!--|—$)/.test(text)) return { preview: clip(text, PREVIEW_CHARS) }
  }
  return {}
}
