// The polished pass: better minutes are written behind a draft that the user can already read, and take its place. When
// none come, the draft becomes final.

import { errMsg } from '../../shared/text.ts'
import { onlyText } from '../../shared/untrusted.ts'
import { delay } from '../foundation/delay.ts'
import type { StoredMinutes } from '../meetings/summary/minutes-file.ts'
import type { FinalizeContext } from './finalize-context.ts'
import { cliFinalize, type EngineResult, inHouseFinalize } from './model/engines.ts'
import { type ParsedMinutes, parseFinalizeObj } from './model/reply.ts'
import { clearSummaryPending } from './pending.ts'
import type { MinutesPrompt } from './prompt/prompt.ts'
import { draftFromSidecar, patchSidecar, readSidecarRaw } from './stored-minutes.ts'
import { notifySummaryUpdated } from './summary-events.ts'
import { missingSections } from './summary-length.ts'
import { applyResult } from './write-minutes.ts'

/** After a draft of the premium model only the user's coding agents can do better; otherwise all engines try. */
type PolishMode = 'cli' | 'full'

const MAX_FINAL_TRIES = 2
const FINAL_RETRY_DELAY_MS = 90_000

/** The pass of each meeting that counts: minutes that are written again begin one of their own. */
const passes = new Map<string, symbol>()

/** Also while a pass waits for its second try. */
export function isPolishing(id: string): boolean {
  return passes.has(id)
}

/** Starts the pass in the background, in the place of one that runs for this meeting. */
export function startFinalStage(context: FinalizeContext, prompt: MinutesPrompt, mode: PolishMode): void {
  const { id } = context
  const pass = Symbol(id)
  const isCurrent = () => passes.get(id) === pass
  passes.set(id, pass)
  polish(context, prompt, mode, isCurrent)
    .catch((error) => console.warn(`[finalize] ${id}: polished pass crashed: ${errMsg(error)}`))
    .finally(() => {
      if (isCurrent()) passes.delete(id)
    })
}

async function polish(
  context: FinalizeContext,
  prompt: MinutesPrompt,
  mode: PolishMode,
  isCurrent: () => boolean,
): Promise<void> {
  const { id } = context
  // Meanwhile there is time to delete the meeting, to write the summary by hand or to have it written again.
  const presentDraft = () => {
    const minutes = isCurrent() ? readSidecarRaw(id) : null
    if (minutes?.userEdited) {
      console.log(`[finalize] ${id}: summary hand-edited during the polished pass — keeping the user's text`)
    }
    return minutes?.draft ? minutes : null
  }
  for (let before = presentDraft(); before; before = presentDraft()) {
    const answer = await polishedMinutes(id, prompt, mode)
    const draft = presentDraft()
    // Another generation: the user had the minutes written again.
    if (!draft || draft.generatedAt !== before.generatedAt) return
    if (answer && !isWorse(id, answer.minutes, draft, prompt)) {
      return settle(context, await applyResult(context, answer.minutes, answer.engine))
    }
    const tries = (Number(before.finalTries) || 0) + 1
    if (mode === 'cli' || tries >= MAX_FINAL_TRIES) return settle(context, await keepDraft(context, draft))

    patchSidecar(id, { finalTries: tries, generatedAt: new Date().toISOString() })
    console.log(`[finalize] ${id}: polished pass retries in 90s (try ${tries + 1} of ${MAX_FINAL_TRIES})`)
    await delay(FINAL_RETRY_DELAY_MS)
  }
}

/** The minutes are final: no later start has to go on with them. */
function settle({ id }: FinalizeContext, isWritten: boolean): void {
  clearSummaryPending(id)
  if (isWritten) notifySummaryUpdated(id)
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

function isWorse(id: string, minutes: ParsedMinutes, draft: StoredMinutes, { user }: MinutesPrompt): boolean {
  const present = onlyText(draft.summary)
  if (!present || missingSections(present, user) || !missingSections(minutes.summary, user)) return false
  console.log(`[finalize] ${id}: polished pass came back as the recap alone — keeping the draft`)
  return true
}

async function keepDraft(context: FinalizeContext, draft: StoredMinutes): Promise<boolean> {
  const minutes = draftFromSidecar(draft)
  if (!minutes) return false
  const engine = draft.draftEngine === 'ombrel-pro' ? 'ombrel-pro' : 'deepseek-pro-draft'
  return applyResult(context, minutes, `${engine} (kept)`)
}
