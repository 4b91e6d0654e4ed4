// Gets the minutes of one meeting written: first what the user can read within a minute or two, then something better
// behind it.

import type { MeetingRecord } from '../../shared/contract/meetings.ts'
import { errMsg } from '../../shared/text.ts'
import { onlyText } from '../../shared/untrusted.ts'
import { readNotes } from '../meetings/notes.ts'
import { speakerNames } from '../meetings/speakers/speaker-names.ts'
import type { FinalizeContext } from './finalize-context.ts'
import { cliChain, inHouseFinalize, premiumFinalize, quickDraft } from './model/engines.ts'
import { type ParsedMinutes, parseFinalizeObj } from './model/reply.ts'
import { fullPass, startFinalStage } from './polish.ts'
import { transcriptForModel } from './prompt/model-transcript.ts'
import { type MinutesPrompt, minutesPrompt } from './prompt/prompt.ts'
import { readSidecarRaw, sidecarHasFinalSummary, writeSidecar } from './stored-minutes.ts'
import { missingSections } from './summary-length.ts'
import { summaryText } from './summary-text.ts'
import { tooShortToSummarize } from './too-short.ts'
import { applyResult } from './write-minutes.ts'

/** False when nothing was written. Fails when the last engine does. `isWanted` says that the user has asked for it. */
export async function generate(
  meeting: MeetingRecord,
  isWanted: boolean,
): Promise<'final' | 'draft' | false> {
  const { id } = meeting
  if (isTooShort(meeting)) {
    saveTooShort(id)
    return false
  }
  const { context, prompt } = await prepare(meeting, isWanted)

  const premium = await premiumFinalize(prompt)
  const best = premium && parseFinalizeObj(premium)
  if (best?.summary) {
    const canImprove = (await cliChain()).length > 0
    if (!(await applyResult(context, best, 'ombrel-pro', { draft: canImprove }))) return false
    if (canImprove) startFinalStage(context, prompt, 'cli')
    return canImprove ? 'draft' : 'final'
  }

  const draft = await draftStage(prompt)
  if (draft) {
    if (!(await applyResult(context, draft, 'deepseek-pro-draft', { draft: true }))) return false
    startFinalStage(context, prompt, 'full')
    return 'draft'
  }

  console.log(`[finalize] ${id}: draft stage produced nothing — running the polished pass inline`)
  const { reply, engine } = await fullPass(prompt)
  const minutes = parseFinalizeObj(reply)
  if (!minutes) return false
  if (!minutes.summary && sidecarHasFinalSummary(id)) {
    console.log(`[finalize] ${id}: regenerate returned no summary — keeping the existing one`)
    return false
  }
  return (await applyResult(context, minutes, engine)) && 'final'
}

async function draftStage(prompt: MinutesPrompt): Promise<ParsedMinutes | null> {
  try {
    const minutes = parseFinalizeObj(await quickDraft(prompt))
    return minutes?.summary ? minutes : null
  } catch (error) {
    console.warn(`[finalize] draft stage failed: ${errMsg(error)}`)
    return null
  }
}

/** Has better minutes written in the background for a draft that an earlier run of the application left behind. */
export async function upgradeDraft(meeting: MeetingRecord): Promise<void> {
  if (isTooShort(meeting)) return
  const { context, prompt } = await prepare(meeting)
  const isPremium = readSidecarRaw(meeting.id)?.draftEngine === 'ombrel-pro'
  startFinalStage(context, prompt, isPremium ? 'cli' : 'full')
}

/** A new summary with its sections, without touching anything else of the minutes; null when none comes. */
export async function rewrittenSummary(meeting: MeetingRecord): Promise<string | null> {
  const { prompt } = await prepare(meeting)
  const reply = (await premiumFinalize(prompt)) ?? (await inHouseFinalize(prompt)).reply
  const summary = parseFinalizeObj(reply)?.summary
  return summary && !missingSections(summary, prompt.user) ? summary : null
}

async function prepare(
  meeting: MeetingRecord,
  isWanted = false,
): Promise<{ context: FinalizeContext; prompt: MinutesPrompt }> {
  const { id, language, participants } = meeting
  const names = speakerNames(id)
  const replaces = onlyText(readSidecarRaw(id)?.generatedAt)
  const prompt = await minutesPrompt(id, transcriptForModel(meeting), language, participants)
  return {
    context: { id, names, transcript: prompt.transcript, titleSet: false, isWanted, replaces },
    prompt,
  }
}

export function isTooShort(meeting: MeetingRecord): boolean {
  return tooShortToSummarize(transcriptForModel(meeting), readNotes(meeting.id))
}

/** A summary that is there stays: it may be the user's, or come from notes that were deleted since. */
function saveTooShort(id: string): void {
  if (summaryText(readSidecarRaw(id)?.summary)) return
  const nothing = {
    summary: '',
    actionItems: [],
    followUps: [],
    remember: [],
    tooShort: true,
    source: 'deepseek',
    generatedAt: new Date().toISOString(),
  }
  writeSidecar(id, nothing)
}
