// The polished pass: better minutes are written behind a draft that the user can already read, and take its place. When
// none come, the draft becomes final.

import { missingSections } from '../../shared/summary-length.ts'
import { errMsg } from '../../shared/text.ts'
import { onlyText } from '../../shared/untrusted.ts'
import type { StoredMinutes } from '../meetings/minutes-file.ts'
import { cliFinalize, type EngineResult, inHouseFinalize } from './engines.ts'
import type { FinalizeContext } from './finalize-context.ts'
import type { MinutesPrompt } from './prompt.ts'
import { type ParsedMinutes, parseFinalizeObj } from './reply.ts'
import { draftFromSidecar, patchSidecar, readSidecarRaw } from './sidecar.ts'
import { notifySummaryUpdated } from './summary-events.ts'
import { applyResult } from './write-minutes.ts'

/** After a draft of the premium model only the user's coding agents can do better; otherwise all engines try. */
type PolishMode = 'cli' | 'full'

const MAX_FINAL_TRIES = 2
const FINAL_RETRY_DELAY_MS = 90_000

const finalInFlight = new Set<string>()

/** Starts the pass in the background, unless one runs for this meeting. */
export function startFinalStage(context: FinalizeContext, prompt: MinutesPrompt, mode: PolishMode): void {
  const { id } = context
  if (finalInFlight.has(id)) return
  finalInFlight.add(id)
  finalStage(context, prompt, mode)
    .catch((error) => console.warn(`[finalize] ${id}: polished pass crashed: ${errMsg(error)}`))
    .finally(() => finalInFlight.delete(id))
}

async function finalStage(context: FinalizeContext, prompt: MinutesPrompt, mode: PolishMode): Promise<void> {
  const { id } = context
  const before = readSidecarRaw(id)
  // Before a second attempt there was time to delete the meeting, to write the summary by hand or to have it written
  // again.
  if (!before?.draft) return
  const answer = await polishedMinutes(id, prompt, mode)
  const draft = readSidecarRaw(id)
  if (!draft || wasTouched(id, draft, before)) return

  if (answer && !isWorse(id, answer.minutes, draft, prompt)) {
    if (await applyResult(context, answer.minutes, answer.engine)) notifySummaryUpdated(id)
    return
  }
  const tries = (Number(before.finalTries) || 0) + 1
  if (mode === 'cli' || tries >= MAX_FINAL_TRIES) return keepDraft(context, draft)

  patchSidecar(id, { finalTries: tries, generatedAt: new Date().toISOString() })
  console.log(`[finalize] ${id}: polished pass retries in 90s (try ${tries + 1} of ${MAX_FINAL_TRIES})`)
  setTimeout(() => startFinalStage(context, prompt, mode), FINAL_RETRY_DELAY_MS).unref()
}

async function polishedMinutes(
  id: string,
  prompt: MinutesPrompt,
  mode: PolishMode,
): Promise<{ minutes: ParsedMinutes; engine: string } | null> {
  try {
    const answer = mode === 'cli' ? await cliFinalize(prompt) : await fullPass(prompt)
    const minutes = answer && parseFinalizeObj(answer.reply)
    return minutes?.summary ? { minutes, engine: answer!.engine } : null
  } catch (error) {
    console.warn(`[finalize] ${id}: polished pass failed: ${errMsg(error)}`)
    return null
  }
}

/** The coding agents, then the in-house model, whose failure is thrown. */
export async function fullPass(prompt: MinutesPrompt): Promise<EngineResult> {
  return (await cliFinalize(prompt)) ?? inHouseFinalize(prompt)
}

/** What the user did to the draft during the pass counts more than what a model makes of the old one. */
function wasTouched(id: string, draft: StoredMinutes, before: StoredMinutes): boolean {
  if (draft.userEdited) {
    console.log(`[finalize] ${id}: summary hand-edited during the polished pass — keeping the user's text`)
    return true
  }
  // The user had the minutes written again, and these are final.
  if (!draft.draft) return true
  if (!draft.renamedAt || draft.renamedAt === before.renamedAt) return false
  console.log(`[finalize] ${id}: a speaker was renamed during the polished pass — keeping the user's names`)
  return true
}

function isWorse(id: string, minutes: ParsedMinutes, draft: StoredMinutes, { user }: MinutesPrompt): boolean {
  const present = onlyText(draft.summary)
  if (!present || missingSections(present, user) || !missingSections(minutes.summary, user)) return false
  console.log(`[finalize] ${id}: polished pass came back as the recap alone — keeping the draft`)
  return true
}

async function keepDraft(context: FinalizeContext, draft: StoredMinutes): Promise<void> {
  const minutes = draftFromSidecar(draft)
  if (!minutes) return
  const engine = draft.draftEngine === 'ombrel-pro' ? 'ombrel-pro' : 'deepseek-pro-draft'
  if (await applyResult(context, minutes, `${engine} (kept)`)) notifySummaryUpdated(context.id)
}
