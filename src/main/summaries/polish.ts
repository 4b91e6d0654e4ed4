// Polishes a draft: while the user can already read it, a better summary is written in the background and replaces it.
// When none comes, the draft becomes final.

import { errMsg } from '../../shared/text.ts'
import { onlyText } from '../../shared/untrusted.ts'
import { delay } from '../foundation/delay.ts'
import type { StoredSummary } from '../meetings/summary/summary-file.ts'
import { askAgents, askInHouseModel, type EngineResult } from './model/engines.ts'
import type { ParsedSummary } from './model/reply.ts'
import { clearSummaryPending } from './pending.ts'
import type { SummaryPrompt } from './prompt/prompt.ts'
import { storeResult } from './store-result.ts'
import { parsedFromStored, parsedReply, readStoredSummary, updateStoredSummary } from './stored-summary.ts'
import { notifySummaryUpdated } from './summary-events.ts'
import { missingSections } from './summary-length.ts'
import type { SummaryRun } from './summary-run.ts'

/**
 * Who writes the better version. After a draft by the premium model, only the user's coding agents ("cli") can do
 * better; after any other draft, the in-house model tries as well ("full").
 */
type PolishMode = 'cli' | 'full'

const MAX_FINAL_TRIES = 2
const FINAL_RETRY_DELAY_MS = 90_000

/** The current polishing of each meeting. A new draft begins its own, and the older one then has no effect. */
const passes = new Map<string, symbol>()

/** Also true while polishing waits for its second attempt. */
export function isPolishing(id: string): boolean {
  return passes.has(id)
}

/** Begins to polish the draft of a meeting in the background, and replaces an earlier polishing of the same meeting. */
export function startPolishing(run: SummaryRun, prompt: SummaryPrompt, mode: PolishMode): void {
  const { id } = run
  const pass = Symbol(id)
  const isCurrent = () => passes.get(id) === pass
  passes.set(id, pass)
  polish(run, prompt, mode, isCurrent)
    .catch((error) => console.warn(`[finalize] ${id}: polished pass crashed: ${errMsg(error)}`))
    .finally(() => {
      if (isCurrent()) passes.delete(id)
    })
}

async function polish(
  run: SummaryRun,
  prompt: SummaryPrompt,
  mode: PolishMode,
  isCurrent: () => boolean,
): Promise<void> {
  const { id } = run
  // Returns the draft as it is now, or null when it is gone: in the meantime, the user may have deleted the meeting,
  // edited the summary or asked for a new one.
  const presentDraft = () => {
    const stored = isCurrent() ? readStoredSummary(id) : null
    if (stored?.userEdited) {
      console.log(`[finalize] ${id}: summary hand-edited during the polished pass — keeping the user's text`)
    }
    return stored?.draft ? stored : null
  }
  for (let before = presentDraft(); before; before = presentDraft()) {
    const answer = await polishedSummary(id, prompt, mode)
    const draft = presentDraft()
    // This is another draft: the user has asked for a new summary.
    if (!draft || draft.generatedAt !== before.generatedAt) return
    if (answer && !isWorse(id, answer.result, draft, prompt)) {
      return settle(run, await storeResult(run, answer.result, answer.engine))
    }
    const tries = (Number(before.finalTries) || 0) + 1
    if (mode === 'cli' || tries >= MAX_FINAL_TRIES) return settle(run, await keepDraft(run, draft))

    updateStoredSummary(id, { finalTries: tries, generatedAt: new Date().toISOString() })
    console.log(`[finalize] ${id}: polished pass retries in 90s (try ${tries + 1} of ${MAX_FINAL_TRIES})`)
    await delay(FINAL_RETRY_DELAY_MS)
  }
}

/** The summary is final, so the next start doesn't have to go on with it. */
function settle({ id }: SummaryRun, isWritten: boolean): void {
  clearSummaryPending(id)
  if (isWritten) notifySummaryUpdated(id)
}

async function polishedSummary(
  id: string,
  prompt: SummaryPrompt,
  mode: PolishMode,
): Promise<{ result: ParsedSummary; engine: string } | null> {
  try {
    const answer = mode === 'cli' ? await askAgents(prompt) : await askAgentsOrInHouse(prompt)
    const result = answer && parsedReply(prompt, answer.reply)
    return result?.summary ? { result, engine: answer!.engine } : null
  } catch (error) {
    console.warn(`[finalize] ${id}: polished pass failed: ${errMsg(error)}`)
    return null
  }
}

/** Asks the user's coding agents and then the in-house model, whose error is thrown. */
export async function askAgentsOrInHouse(prompt: SummaryPrompt): Promise<EngineResult> {
  return (await askAgents(prompt)) ?? askInHouseModel(prompt)
}

function isWorse(id: string, result: ParsedSummary, draft: StoredSummary, { user }: SummaryPrompt): boolean {
  const present = onlyText(draft.summary)
  if (!present || missingSections(present, user) || !missingSections(result.summary, user)) return false
  console.log(`[finalize] ${id}: polished pass came back as the recap alone — keeping the draft`)
  return true
}

async function keepDraft(run: SummaryRun, draft: StoredSummary): Promise<boolean> {
  const result = parsedFromStored(draft)
  if (!result) return false
  const engine = draft.draftEngine === 'ombrel-pro' ? 'ombrel-pro' : 'deepseek-pro-draft'
  return storeResult(run, result, `${engine} (kept)`)
}
