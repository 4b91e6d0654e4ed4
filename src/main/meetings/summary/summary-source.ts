// Decides which summary of a meeting counts. There can be several: one that the user has edited, one by the local
// service, one that Ombrel has had written, and copies on the meeting's page and in a text file.

import { existsSync } from 'node:fs'
import type { ResolvedSummary } from '../../../shared/contract/meetings.ts'
import { sanitizeHandoff } from '../../../shared/meetings/hand-off.ts'
import { marksRetold } from '../../../shared/meetings/lost-marks.ts'
import { marksFromComments, pointsOf } from '../../../shared/meetings/summary-anchors.ts'
import { filledTexts, onlyText, record, texts, trimmed } from '../../../shared/untrusted.ts'
import { readJson, readText } from '../../foundation/read-text.ts'
import { folderForId } from '../meeting-folders.ts'
import { readMeetingPage } from '../meeting-page.ts'
import { plainSummaryPath, serviceSummaryPath } from './service-summary.ts'
import { findSummaryBlock } from './summary-block.ts'
import {
  readSummaryFile,
  type StoredSummary,
  sectionsOf,
  summaryPath,
  withoutGuestsIn,
} from './summary-file.ts'
import {
  parseSummarySections,
  type SummarySections,
  stripEmbeddedActionSections,
} from './summary-sections.ts'

/** Returns the summary that counts. `wiki` is the one in which the meeting has its page. */
export function resolveSummary(id: string, wiki?: string): ResolvedSummary {
  const folder = folderForId(id)
  const stored = readSummaryFile(folder)
  if (stored?.userEdited) return editedByHand(stored)
  const isOwn = stored && stored.source !== 'claude' && trimmed(stored.summary)
  const fromService = serviceSummary(folder)
  const fromPage = fromService || isOwn || !wiki ? null : summaryOnPage(id)
  if (fromPage && !stored && existsSync(summaryPath(folder))) {
    // The summary's file is damaged, and the page has a copy of it.
    return { ...fromPage, remember: [], finalizeSource: 'deepseek' }
  }
  const found = fromService ?? fromPage
  if (found) return { ...withMarksFrom(stored, found), remember: [], finalizeSource: 'claude' }
  if (stored) return ownSummary(stored)
  return { ...parseSummarySections(readText(plainSummaryPath(folder))), remember: [] }
}

/** Another program has written these minutes from all that was said, and knows nothing of what isn't for the guests. */
function withMarksFrom(stored: StoredSummary | null, written: SummarySections): SummarySections {
  if (!stored) return written
  const { summary, ...lists } = sectionsOf(stored)
  // An item without a bullet would become a part of the point above it.
  const withMarks = marksRetold([...pointsOf(summary ?? ''), ...Object.values(lists).flat()])
  return {
    summary: written.summary && withMarks(written.summary),
    actionItems: written.actionItems.map(withMarks),
    waitingOn: written.waitingOn.map(withMarks),
    followUps: written.followUps.map(withMarks),
    ...withoutGuestsIn(stored),
  }
}

function editedByHand(stored: StoredSummary): ResolvedSummary {
  return {
    ...sectionsOf(stored),
    remember: texts(stored.remember),
    finalizeSource: stored.source === 'claude' ? 'claude' : 'deepseek',
    summaryEdited: true,
    ...withoutGuestsIn(stored),
  }
}

function ownSummary(stored: StoredSummary): ResolvedSummary {
  const { summary, ...lists } = sectionsOf(stored)
  return {
    summary: summary && (stripEmbeddedActionSections(summary) || undefined),
    ...lists,
    remember: texts(stored.remember),
    finalizeSource: 'deepseek',
    // These texts were written by a model, so they are cleaned each time they are read.
    handoff: stored.handoff ? sanitizeHandoff(stored.handoff) : undefined,
    summaryTooShort: stored.tooShort === true,
    summaryDraft: stored.draft === true,
    ...withoutGuestsIn(stored),
  }
}

/** Returns the summary that the local service has written, or null. */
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
  const block = findSummaryBlock(readMeetingPage(id))
  const sections = block ? parseSummarySections(marksFromComments(block.inner)) : null
  return sections?.summary ? sections : null
}
