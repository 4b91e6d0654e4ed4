import { isAutoMeetingTitle } from '../../shared/meetings/meeting-titles.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { getMeeting, setMeetingTitle } from '../meetings/meeting-store.ts'
import { renameSince } from '../meetings/speakers/rename-speaker.ts'
import { learnFacts, sediment } from './afterwards/filing.ts'
import { mirrorSummaryToSnapshot } from './afterwards/snapshot-mirror.ts'
import type { FinalizeContext } from './finalize-context.ts'
import { keepItems } from './keep-items.ts'
import type { ParsedMinutes } from './model/reply.ts'
import { readSidecarRaw, sidecarHasFinalSummary, writeSidecar } from './stored-minutes.ts'

/**
 * Stores generated minutes, names the meeting after them if nobody did, and files what the final ones taught. While the
 * model worked, the user may have deleted the meeting or written a summary: then nothing is stored, and it says false.
 */
export async function applyResult(
  context: FinalizeContext,
  generated: ParsedMinutes,
  engine: string,
  { draft = false } = {},
): Promise<boolean> {
  const { id } = context
  const present = readSidecarRaw(id)
  if (present?.userEdited && present.generatedAt !== context.replaces) {
    console.log(`[finalize] ${id}: summary hand-edited during the run — keeping the user's text`)
    return false
  }
  const minutes = renameSince(id, context.names, generated)
  const isRegenerated = sidecarHasFinalSummary(id)
  if (!writeSidecar(id, recordOf(minutes, draft ? engine : undefined))) return false
  console.log(`[finalize] ${id}: summary engine ${engineLabel(engine)}${draft ? ' (draft)' : ''}`)

  keepItems(id, present, minutes)

  await nameMeeting(context, minutes.genTitle)
  void mirrorSummaryToSnapshot(id, { ...minutes }, { replaces: context.isWanted })
  // What the user corrects from now on was not there when they asked for new minutes.
  context.isWanted = false
  const meeting = draft ? null : await getMeeting(id).catch(() => null)
  // What a meeting taught was filed with its first final minutes, but facts may have been lost when Ombrel ended then.
  if (meeting && isRegenerated) void learnFacts(meeting, minutes.remember)
  else if (meeting) void sediment(meeting, context.transcript, minutes)
  return true
}

function recordOf(minutes: ParsedMinutes, draftEngine?: string) {
  return {
    summary: minutes.summary,
    actionItems: minutes.actionItems,
    waitingOn: minutes.waitingOn,
    followUps: minutes.followUps,
    remember: minutes.remember,
    ...(minutes.hasHandoff && { handoff: minutes.handoff }),
    // What a draft teaches is filed once it is final, perhaps after another start.
    ...(draftEngine && {
      draft: true,
      finalTries: 0,
      draftEngine,
      entities: minutes.entities,
      vocabulary: minutes.vocabulary,
    }),
    source: 'deepseek',
    // Written under the budget for the whole meeting; minutes without this mark are repaired at start-up.
    lengthRule: 'total',
    generatedAt: new Date().toISOString(),
  }
}

async function nameMeeting(context: FinalizeContext, title: string): Promise<void> {
  if (context.titleSet || !title || !isAutoMeetingTitle(titleOf(context.id))) return
  context.titleSet = true
  await setMeetingTitle(context.id, title).catch(() => {})
}

/** As it is now: the user may have typed one since the run began. */
function titleOf(id: string): string {
  return readSession(folderForId(id))?.title ?? ''
}

/** Logs may be sent in with an error report; which vendors stand behind the gateway is none of their business. */
function engineLabel(engine: string): string {
  return engine.replace(/^deepseek-pro/, 'in-house').replace(/^ombrel-pro/, 'in-house (pro)')
}
