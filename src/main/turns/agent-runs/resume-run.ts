// What becomes of an agent's run that the end of Ombrel has interrupted: its changes can be undone, and the task is run once
// more, unless the user has already asked for it again.

import type { AgentRun, BotMessage } from '../../../shared/contract/bot-chat.ts'
import { type Texts, textIn } from '../../../shared/interface-language.ts'
import { clip, errMsg } from '../../../shared/text.ts'
import { speaking } from '../../assistant/conversation/speaking.ts'
import { getAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { conversation, isSinceStart } from '../../chat/conversation.ts'
import { assistantRow, postRow } from '../../chat/post-row.ts'
import { updateRun } from '../../chat/run-cards.ts'
import { tryOrLog } from '../../foundation/try-or-log.ts'
import { workspaceOfRun } from '../../workspaces/schedule-folder.ts'
import { diffSnapshot, keepUndoable } from '../../workspaces/snapshots.ts'
import { getWorkspace, readOnly } from '../../workspaces/workspaces.ts'
import type { AgentTurn } from '../agent-turn.ts'
import { forAgents } from '../for-agents.ts'
import { chatLanguage, noticeLanguage } from '../notice-language.ts'
import { CANCELLED } from '../turn-failure.ts'
import { beginWhenFree, type SlotTurn, takeTurn, wasDropped } from '../turn-slot.ts'
import { adoptRun } from './adopt-run.ts'
import { postAgentReply } from './agent-reply.ts'
import { type PendingRun, takePendingRun } from './pending-run.ts'
import { postCard, withCard } from './run-card.ts'
import { runAgentLeg } from './run-leg.ts'

const GIST_CHARS = 60

const LOST: Texts = {
  en: 'The previous background task was interrupted when the app quit and its result was lost — ask me to run it again.',
  zh: '上一个后台任务在应用退出时被打断了，结果没保住——需要的话让我再跑一遍。',
}
const FAILED_AGAIN: Texts = {
  en: "The interrupted task didn't finish this time either — send it once more and I'll start fresh.",
  zh: '上次被打断的任务这次也没跑完——再发我一次就好，我从头来。',
}

/** To be called once after each start. `next` is called when the task is done that was interrupted, or when there is none. */
export async function resumeInterruptedRun(next = () => {}): Promise<void> {
  const { rows } = await conversation()
  for (const { run } of rows) if (run) await findChanges(run, rows)
  for (const { run } of rows) if (run) await keepRunUndoable(run)
  // Ombrel has ended while it took the changes of a copy over, or just before the card could say that this was done.
  for (const { run } of rows) {
    if (!run?.copy?.adoptingSince) continue
    await tryOrLog('[bot] an interrupted adoption is left to the user', () => adoptRun(run.id))
  }
  beginWhenFree(() => {
    resumeOrTell()
      .catch((error) => console.error(`[bot] an interrupted run is lost: ${errMsg(error)}`))
      .finally(next)
  })
}

/** Nobody has looked yet at what an interrupted run has changed. Without that, it could not be undone. */
async function findChanges(run: AgentRun, rows: readonly BotMessage[]): Promise<void> {
  const { id, state, snapshotId, changes, noUndo, undoSince, copy } = run
  const workspace = run.workspace && workspaceOfRun(run.workspace)
  if (state !== 'failed' || !snapshotId || changes || noUndo || !undoSince || !workspace) return
  // An undo of a run that this one was mending takes back both.
  const mended = rows.flatMap((row) => (row.run?.roundRuns?.includes(id) ? row.run : []))
  const folder = { id: workspace.id, path: copy?.path ?? workspace.path }
  await tryOrLog('[bot] the changes of an interrupted run are unknown', async () => {
    for (const one of [run, ...mended]) {
      if (!one.snapshotId) continue
      const found = await diffSnapshot(folder, one.snapshotId, undoSince)
      await updateRun(one.id, { changes: found.changes, changesTruncated: found.truncated })
    }
  })
}

async function keepRunUndoable(run: AgentRun): Promise<void> {
  const { snapshotId, changes, copy, endedAt = 0, undoSince = endedAt } = run
  const workspace = run.workspace && workspaceOfRun(run.workspace)
  if (!workspace || !snapshotId || !changes?.length || run.undone || run.noUndo) return
  const folder = { id: workspace.id, path: copy && !copy.adopted ? copy.path : workspace.path }
  await tryOrLog("[bot] a run of an earlier version can't be undone", () =>
    keepUndoable(folder, snapshotId, changes, undoSince),
  )
}

async function resumeOrTell(): Promise<void> {
  const { rows } = await conversation()
  const pending = takePendingRun()
  if (pending ? isAskedAgain(pending, rows) : !wasCutOff(rows)) return
  // Without its folder, the agent would look for the files elsewhere.
  if (pending && (!pending.workspaceId || getWorkspace(pending.workspaceId))) {
    const done = await takeTurn(pending.label ?? pending.text, (turn) => resume(turn, pending, rows))
    if (done !== 'busy') return
  }
  await postRow({ role: 'system', content: textIn(await noticeLanguage(), LOST) })
}

/** Whether the user has sent the same task once more since the start. */
function isAskedAgain({ text, label = text, runId }: PendingRun, rows: readonly BotMessage[]): boolean {
  const card = rows.find(({ run }) => run && run.id === runId)
  const message = rows.find(({ ts }) => ts === card?.run?.askedAt)
  const words = [label, message?.content ?? label]
  const since = rows.filter((row) => row.role === 'user' && isSinceStart(row))
  return since.some(({ content }) => words.some((task) => content.includes(task)))
}

/** Whether agents were at work on something that can't be run again, and the user has given them no work since. */
function wasCutOff(rows: readonly BotMessage[]): boolean {
  const last = rows.findLast((row) => !isSinceStart(row) && !row.isWaiting)
  return last?.interim === true && !rows.some((row) => row.run && isSinceStart(row))
}

async function resume(slot: SlotTurn, pending: PendingRun, rows: readonly BotMessage[]): Promise<void> {
  const { text, label = text, backend: agent, files, workspaceId, isReadOnly, runId } = pending
  const workspace = workspaceId ? getWorkspace(workspaceId) : null
  const interrupted = rows.findIndex(({ run }) => runId !== undefined && run?.id === runId)
  const turn: AgentTurn = {
    ...slot,
    ...speaking(chatLanguage(rows, label)),
    asked: label,
    refersBack: true,
    history: forAgents(interrupted < 0 ? rows : rows.slice(0, interrupted)),
    files,
    workspace: isReadOnly ? readOnly(workspace) : workspace,
  }
  try {
    const reply = getAssistantSettings().agentTeam
      ? await resumeWithCard(turn, pending)
      : await resumeWithoutCard(turn, pending)
    await postAgentReply(turn, reply, { answers: null, by: agent })
  } catch (error) {
    console.warn(`[bot] the resumed run failed as well: ${errMsg(error)}`)
    if (wasDropped(slot.signal)) return
    await postRow({ role: 'system', content: turn.say(slot.signal.aborted ? CANCELLED : FAILED_AGAIN) })
  }
}

async function resumeWithCard(
  turn: AgentTurn,
  { text, label = text, backend: agent, runId }: PendingRun,
): Promise<string> {
  const words = turn.say({
    en: '🔁 That task was interrupted by a restart — running it again:',
    zh: '🔁 上次那个任务被应用重启打断了，重新跑一遍：',
  })
  const run = await postCard(turn, { agent, task: label, words })
  if (runId) {
    await updateRun(runId, { note: turn.say({ en: 're-run below', zh: '已在下面重跑' }) })
  }
  return withCard(turn, run, () => runAgentLeg(turn, { agent, task: text, run }))
}

async function resumeWithoutCard(
  turn: AgentTurn,
  { text, label = text, backend: agent }: PendingRun,
): Promise<string> {
  const gist = clip(label, GIST_CHARS)
  const content = turn.say({
    en: `🔁 The task "${gist}" was interrupted by a restart — running it again.`,
    zh: `🔁 上次那个任务(${gist})被应用重启打断了，我重新跑一遍。`,
  })
  await postRow({ ...assistantRow({ content, quotesOthers: false }), interim: true, answers: null })
  return runAgentLeg(turn, { agent, task: text })
}
