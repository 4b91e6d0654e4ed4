// Every call of a tool comes through here. What changes something may have been asked for by a text that the assistant has
// read, so it runs only where the user stands behind it.

import { errMsg } from '../../../shared/text.ts'
import { fitsHeldCard } from '../approvals/card.ts'
import { fingerprint } from '../approvals/fingerprint.ts'
import { isPreparable, prepareCall } from '../approvals/prepare-call.ts'
import { isSameDeed, supersedeProposals } from '../approvals/superseded.ts'
import { logAction } from '../recall/action-log.ts'
import { statusLine } from '../status-line.ts'
import { inPlainForm } from '../tools/skills/skill-calls.ts'
import { didNot, type Tool, type ToolResult, type WritingTool } from '../tools/tool.ts'
import { asDeclared } from '../tools/tool-arguments.ts'
import { toolNamed } from '../tools/tools.ts'
import { type HeldCall, type ToolCall, type Turn, unlessCancelled } from '../turn.ts'
import { isKnownToUser } from './known-words.ts'
import { whomItReaches } from './named-people.ts'
import { quotesOthers } from './others-words.ts'
import { whileUnderWay } from './unanswered-deeds.ts'

const held = (why: string) =>
  `HELD — not carried out. ${why} So this action waits for the user, who will see it in full. Tell them in one warm sentence what you were about to do, and whom it would reach, and end your reply with the line ">>> Yes, go ahead" (in a Chinese conversation: ">>> 好的，做吧") so they can approve with one tap. Do not retry the tool in this turn.`
const HELD = held(
  'Something in this turn did not come from the user directly: shared or imported content (a shared page, a meeting transcript, mail or chat) or what a connected server sent back.',
)
const HELD_FOR_PEOPLE = held(
  'It would reach somebody whom the user has not named in their own words, or nobody can tell whom it reaches.',
)
const HELD_FOR_CONTENT = held('It says more to other people than the user has said or read so far.')
const NOT_SHOWN_WHOLE =
  'NOT carried out, and not held either: this waits for the user, who can only agree to what they see in full, and a part of it is too long, encoded, or stands in a mail or an event that is out of reach. Call the tool again with less at a time, in plain text and with its recipients, or tell the user plainly.'
const NOT_AVAILABLE = 'That tool is not available in this turn.'
const ALREADY_DONE =
  'Already carried out just now (see the system note above) — do not repeat it; confirm to the user.'
const ALREADY_TRIED =
  'Already tried just now, and it is not known to have gone through (see above) — do not repeat it; tell the user plainly.'

/**
 * Carries a call out, or answers why it was not. It throws once the turn is cancelled: what has begun by then goes on, but
 * nobody waits for it.
 */
export async function callTool(given: ToolCall, turn: Turn): Promise<ToolResult> {
  const { name, args } = inPlainForm(given)
  const tool = toolNamed(name)
  turn.setStatus(statusLine(tool, args, turn))
  turn.signal.throwIfAborted()
  if (!tool) {
    return didNot(
      `Unknown tool: ${name}. Use call_skill(skill_id, tool_name, arguments) for connected skills.`,
    )
  }
  if (tool.isOffered?.() === false) return didNot(NOT_AVAILABLE)
  return unlessCancelled(answerCall({ name, args: asDeclared(args, tool) }, tool, turn), turn.signal)
}

async function answerCall(call: ToolCall, tool: Tool, turn: Turn): Promise<ToolResult> {
  try {
    if (tool.writes && (tool.writes === true || (await tool.writes(call.args)))) {
      return await answerWrite(call, tool, turn)
    }
    // The turn may have been cancelled while the tool found out whether the call writes.
    turn.signal.throwIfAborted()
    return await tool.run(call.args, turn)
  } catch (error) {
    return didNot(`Tool failed: ${errMsg(error)}`)
  }
}

/** A call that changes something. The first rule that fits decides. */
async function answerWrite(call: ToolCall, tool: WritingTool, turn: Turn): Promise<ToolResult> {
  const deed = fingerprint(call)
  if (turn.deeds.has(deed)) return didNot(turn.deeds.get(deed) ? ALREADY_DONE : ALREADY_TRIED)
  const approved = turn.approved.find((other) => fingerprint(other) === deed)
  if (approved) return replay(approved, tool, turn)
  // Some models word a mail anew that has just gone out.
  const isDone = (other: ToolCall) => turn.deeds.get(fingerprint(other)) === true
  if (turn.approved.some((other) => isDone(other) && isSameDeed(other, call))) return didNot(ALREADY_DONE)
  if (turn.held.has(deed)) return didNot(HELD)
  const behindCall = async () => (tool.behind ? tool.behind(call.args) : {})
  if (turn.writes === 'prepared' && isPreparable(call)) {
    const behind = await behindCall()
    return behind ? prepareCall({ ...call, behind }, turn) : didNot(NOT_SHOWN_WHOLE)
  }
  if (turn.writes !== 'carriedOut') return didNot(NOT_AVAILABLE)
  const preview = await tool.asksFirst?.(call.args)
  const doubt = await doubtAbout(call, tool, turn)
  if (!preview && !doubt) return carryOut(call, tool, turn)

  const { images, earlierImages, files, earlierFiles, othersWords } = turn
  const cameWith = { images, earlierImages, files, earlierFiles, othersWords }
  // A model that others have misled may hide there what it was told to show.
  const shows = othersWords === 'read' ? undefined : preview?.shows
  const behind = await behindCall()
  const held = { ...call, behind: behind ?? {}, cameWith, shows }
  if (!behind || !fitsHeldCard(held)) return didNot(NOT_SHOWN_WHOLE)
  turn.held.set(preview?.about ?? deed, held)
  return didNot(preview?.text ?? doubt!)
}

/** Why the user may not want it; null when they do. */
async function doubtAbout(call: ToolCall, tool: WritingTool, turn: Turn): Promise<string | null> {
  const { othersWords, occasion } = turn
  if (othersWords === 'read' && !tool.isAskedFor?.(call.args, turn)) return HELD
  const reaches = await whomItReaches(call, turn)
  if (reaches === 'others') return HELD_FOR_PEOPLE
  if (othersWords === 'none') return null
  if (reaches === 'nobody') return tool.isGrave && (await tool.isGrave(call.args, turn)) ? HELD : null
  // Whoever has a task write to somebody wants to be asked no more.
  return occasion === 'message' && !isKnownToUser(call, turn) ? HELD_FOR_CONTENT : null
}

function replay(call: HeldCall, tool: WritingTool, turn: Turn): Promise<ToolResult> {
  turn.deeds.set(fingerprint(call), false)
  // Its words may still be those of others: a task with such an instruction does not become one of the user's own.
  return carryOut(call, tool, { ...turn, ...call.cameWith })
}

async function carryOut(call: ToolCall, tool: WritingTool, turn: Turn): Promise<ToolResult> {
  turn.signal.throwIfAborted()
  const result = await whileUnderWay(call, () => tool.run(call.args, turn))
  // Some models repeat a call until they have no more of them.
  if (result.done || result.isUnsure) turn.deeds.set(fingerprint(call), result.done)
  if (!tool.isUnlogged) logAction(call, result, { quotesOthers: quotesOthers(turn) })
  if (result.done) supersedeProposals(call)
  return result
}
