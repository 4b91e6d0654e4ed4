// Has models write the summary of a meeting: first a version that the user can read within a minute or two, then a
// better one in the background.

import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { errMsg } from '../../shared/text.ts'
import { onlyText } from '../../shared/untrusted.ts'
import { readNotes } from '../meetings/notes.ts'
import { speakerNames } from '../meetings/speakers/speaker-names.ts'
import { askInHouseModel, askPremiumModel, availableAgents, quickDraft } from './model/engines.ts'
import type { ParsedSummary } from './model/reply.ts'
import { askAgentsOrInHouse, startPolishing } from './polish.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { type SummaryPrompt, summaryPrompt } from './prompt/prompt.ts'
import { storeResult } from './store-result.ts'
import { hasFinalSummary, parsedReply, readStoredSummary, writeStoredSummary } from './stored-summary.ts'
import { missingSections } from './summary-length.ts'
import type { SummaryRun } from './summary-run.ts'
import { summaryText } from './summary-text.ts'
import { tooShortToSummarize } from './too-short.ts'

/**
 * Writes a summary and returns what has been stored, or false for nothing. Throws when the last model fails. `isWanted`
 * means that the user has asked for a new summary.
 */
export async function generate(
  meeting: MeetingRecord,
  isWanted: boolean,
): Promise<'final' | 'draft' | false> {
  const { id } = meeting
  if (isTooShort(meeting)) {
    saveTooShort(id)
    return false
  }
  const { run, prompt } = await prepare(meeting, isWanted)

  const premium = await askPremiumModel(prompt)
  const best = premium && parsedReply(prompt, premium)
  if (best?.summary) {
    const canImprove = (await availableAgents()).length > 0
    if (!(await storeResult(run, best, 'ombrel-pro', { draft: canImprove }))) return false
    if (canImprove) startPolishing(run, prompt, 'cli')
    return canImprove ? 'draft' : 'final'
  }

  const draft = await writeDraft(prompt)
  if (draft) {
    if (!(await storeResult(run, draft, 'deepseek-pro-draft', { draft: true }))) return false
    startPolishing(run, prompt, 'full')
    return 'draft'
  }

  console.log(`[finalize] ${id}: draft stage produced nothing — running the polished pass inline`)
  const { reply, engine } = await askAgentsOrInHouse(prompt)
  const result = parsedReply(prompt, reply)
  if (!result) return false
  if (!result.summary && hasFinalSummary(id)) {
    console.log(`[finalize] ${id}: regenerate returned no summary — keeping the existing one`)
    return false
  }
  return (await storeResult(run, result, engine)) && 'final'
}

async function writeDraft(prompt: SummaryPrompt): Promise<ParsedSummary | null> {
  try {
    const result = parsedReply(prompt, await quickDraft(prompt))
    return result?.summary ? result : null
  } catch (error) {
    console.warn(`[finalize] draft stage failed: ${errMsg(error)}`)
    return null
  }
}

/** Polishes a draft in the background that an earlier run of the application has left. */
export async function resumePolishing(meeting: MeetingRecord): Promise<void> {
  if (isTooShort(meeting)) return
  const { run, prompt } = await prepare(meeting)
  const isPremium = readStoredSummary(meeting.id)?.draftEngine === 'ombrel-pro'
  startPolishing(run, prompt, isPremium ? 'cli' : 'full')
}

/** Returns a new text for the summary that has its sections, or null when no model writes one. Nothing is stored. */
export async function rewrittenSummary(meeting: MeetingRecord): Promise<string | null> {
  const { prompt } = await prepare(meeting)
  const reply = (await askPremiumModel(prompt)) ?? (await askInHouseModel(prompt)).reply
  const summary = parsedReply(prompt, reply)?.summary
  return summary && !missingSections(summary, prompt.user) ? summary : null
}

async function prepare(
  meeting: MeetingRecord,
  isWanted = false,
): Promise<{ run: SummaryRun; prompt: SummaryPrompt }> {
  const { id, language, participants } = meeting
  const names = speakerNames(id)
  const replaces = onlyText(readStoredSummary(id)?.generatedAt)
  const prompt = await summaryPrompt(id, transcriptForModel(meeting), language, participants)
  return {
    run: { id, names, transcript: prompt.transcript, hasTitled: false, isWanted, replaces },
    prompt,
  }
}

export function isTooShort(meeting: MeetingRecord): boolean {
  return tooShortToSummarize(transcriptForModel(meeting), readNotes(meeting.id))
}

/**
 * Stores that too little was said for a summary. A summary that exists stays: the user may have written it, or it may
 * come from notes that have been deleted since.
 */
function saveTooShort(id: string): void {
  if (summaryText(readStoredSummary(id)?.summary)) return
  const nothing = {
    summary: '',
    actionItems: [],
    followUps: [],
    remember: [],
    tooShort: true,
    source: 'deepseek',
    generatedAt: new Date().toISOString(),
  }
  writeStoredSummary(id, nothing)
}
