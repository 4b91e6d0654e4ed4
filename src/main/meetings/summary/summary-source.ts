// A meeting can have several summaries: the one that the user edited, the local service's, the core's, and the copies
// in the wiki and in a text file. Everybody who reads or writes minutes goes by the choice that is made here.

import { existsSync } from 'node:fs'
import type { ResolvedSummary } from '../../../shared/contract/meetings.ts'
import { sanitizeHandoff } from '../../../shared/meetings/handoff.ts'
import { filledTexts, onlyText, record, texts, trimmed } from '../../../shared/untrusted.ts'
import { readJson, readText } from '../../foundation/read-text.ts'
import { folderForId } from '../meeting-folders.ts'
import { findSummaryBlock } from '../snapshot-blocks.ts'
import { readSnapshot } from '../snapshot-page.ts'
import { minutesPath, readMinutes, type StoredMinutes, sectionsOf } from './minutes-file.ts'
import { plainSummaryPath, serviceSummaryPath } from './service-summary.ts'
import {
  parseSummarySections,
  type SummarySections,
  stripEmbeddedActionSections,
} from './summary-sections.ts'

/** `wiki` is where the meeting has its page. */
export function resolveSummary(id: string, wiki?: string): ResolvedSummary {
  const folder = folderForId(id)
  const minutes = readMinutes(folder)
  if (minutes?.userEdited) return editedByHand(minutes)
  const isOwn = minutes && minutes.source !== 'claude' && trimmed(minutes.summary)
  const fromService = serviceSummary(folder)
  const fromPage = fromService || isOwn || !wiki ? null : summaryOnPage(id)
  if (fromPage && !minutes && existsSync(minutesPath(folder))) {
    // The file is damaged, and the page has a copy of what stood in it.
    return { ...fromPage, remember: [], finalizeSource: 'deepseek' }
  }
  const found = fromService ?? fromPage
  if (found) return { ...found, remember: [], finalizeSource: 'claude' }
  if (minutes) return ownMinutes(minutes)
  return { ...parseSummarySections(readText(plainSummaryPath(folder))), remember: [] }
}

function editedByHand(minutes: StoredMinutes): ResolvedSummary {
  return {
    ...sectionsOf(minutes),
    remember: texts(minutes.remember),
    finalizeSource: minutes.source === 'claude' ? 'claude' : 'deepseek',
    summaryEdited: true,
  }
}

function ownMinutes(minutes: StoredMinutes): ResolvedSummary {
  const { summary, ...lists } = sectionsOf(minutes)
  return {
    summary: summary && (stripEmbeddedActionSections(summary) || undefined),
    ...lists,
    remember: texts(minutes.remember),
    finalizeSource: 'deepseek',
    // The slots were once a model's words: they are cleaned whenever they come from the disk.
    handoff: minutes.handoff ? sanitizeHandoff(minutes.handoff) : undefined,
    summaryTooShort: minutes.tooShort === true,
    summaryDraft: minutes.draft === true,
  }
}

/** What the local service's note taker wrote. */
function serviceSummary(folder: string): SummarySections | null {
  const file = record(readJson(serviceSummaryPath(folder)))
  const summary = stripEmbeddedActionSections(onlyText(file.summary) ?? '')
  if (!summary.trim()) return null
  return {
    summary,
    actionItems: filledTexts(file.action_items),
    waitingOn: filledTexts(file.waiting_on),
    followUps: filledTexts(file.follow_ups),
  }
}

function summaryOnPage(id: string): SummarySections | null {
  const block = findSummaryBlock(readSnapshot(id))
  const sections = block ? parseSummarySections(block.inner) : null
  return sections?.summary ? sections : null
}
