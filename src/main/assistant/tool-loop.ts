// Asks the model for an answer. Each time that it calls tools instead, it is asked again with their results. The number
// of rounds is limited, so this always ends.

import type { ChatMessage } from '../../shared/contract/assist.ts'
import { record } from '../../shared/untrusted.ts'
import { type ModelReply, type RequestedCall, readModelReply } from '../gateway/model-reply.ts'
import { ASSIST_VISION_MODEL, assistChatRaw, FAST_MODEL_FIELDS, NO_THINKING } from '../gateway/models.ts'
import { contextMessage } from './prompt/context/turn-context.ts'
import { hasLeakedCall, splitReply, withoutLeakedCall, withoutPartLabels } from './reply/reply-blocks.ts'
import { TOOLS, toolNamed } from './tools/tools.ts'
import type { Turn } from './turn.ts'
import { callTool, comesLast, recordNotMade } from './write-gate.ts'

/** The number of replies in a turn in which the model may call tools. */
const TOOL_ROUNDS = 8
/** How often the model is asked again after a reply without text, and after one with a tool call written as text. */
const RETRIES = 2
/** Enough for a tool call with a long text, and for the model's thoughts before it. */
const MAX_TOKENS = 8192

const USED_UP =
  'Tool calls for this turn are used up. Answer the user now from what you already have: what was done, what you found, and plainly what is still unverified or not done. A few sentences; no tool syntax.'
const LEAKED =
  'Your previous output leaked raw tool-call markup as plain text and was DISCARDED — no tool ran. Use ONLY the structured function-calling interface (never write tool syntax in your reply text). If you were reaching for a connected skill (compound names like note-taker__get_session), call it via call_skill with skill_id and tool_name. Answer again now.'
const SILENT =
  'Your previous reply came back empty and was discarded. Answer the user now in one or two plain sentences (if an action is still needed, call the tool through the function-calling interface first, then confirm).'

const SILENT_UNASKED =
  ' If there is nothing to tell the user, reply with exactly the one word that was named for that.'

/** Returns the final reply of the model. It may contain no text for the user, and has none if agents take over. */
export async function askWithTools(prompt: readonly ChatMessage[], turn: Turn): Promise<string> {
  // New messages are only added at the end: the server has cached the beginning and answers faster when it stays the
  // same.
  const messages = [...prompt]
  let leaks = 0
  let silences = 0
  let mayThink = true
  for (let round = 0; ; round++) {
    const isLast = round >= TOOL_ROUNDS
    if (round === TOOL_ROUNDS) messages.push(contextMessage(USED_UP))
    turn.setStatus('')
    const reply = await ask(messages, turn, { offersTools: !isLast, mayThink })
    if (reply.calls.length > 0 && !isLast) {
      const results = await resultsOf(reply.calls, turn)
      if (turn.handOff) return ''
      messages.push(reply.message, ...results)
    } else if (hasLeakedCall(reply.said) && !isLast && leaks < RETRIES) {
      leaks++
      console.warn('[bot] the model wrote a call into its words: it is asked again')
      messages.push(contextMessage(LEAKED))
    } else {
      const said = forTheUser(reply.said, turn)
      if (splitReply(said).text || silences === RETRIES) return said
      silences++
      console.warn('[bot] the reply has no words: the model is asked again')
      mayThink &&= !isLast && !reply.mayHaveRunOut
      messages.push(contextMessage(turn.occasion === 'message' ? SILENT : SILENT + SILENT_UNASKED))
    }
  }
}

async function ask(
  messages: ChatMessage[],
  turn: Turn,
  { offersTools, mayThink }: { offersTools: boolean; mayThink: boolean },
): Promise<ModelReply> {
  const completion = await assistChatRaw(
    {
      ...modelFor(turn, mayThink),
      messages,
      temperature: 0.3,
      max_tokens: MAX_TOKENS,
      ...(offersTools && { tools: offeredTools() }),
    },
    turn.signal,
  )
  logTokens(record(record(completion).usage))
  const reply = readModelReply(completion, messages)
  if (!reply) throw new Error('The model returned an empty response.')
  return { ...reply, said: reply.said || reply.refusal }
}

function modelFor({ images, earlierImages, occasion }: Turn, mayThink: boolean): Record<string, unknown> {
  if (images.length + earlierImages.length > 0) return { model: ASSIST_VISION_MODEL }
  if (occasion !== 'message') return FAST_MODEL_FIELDS
  return mayThink ? {} : NO_THINKING
}

function offeredTools(): unknown[] {
  return TOOLS.filter((tool) => tool.isOffered?.() ?? true).map(({ name, description, parameters }) => ({
    type: 'function',
    function: { name, description, parameters },
  }))
}

function logTokens(usage: Record<string, unknown>): void {
  const { prompt_cache_hit_tokens: known, prompt_cache_miss_tokens: read, completion_tokens: written } = usage
  if (known === undefined) return
  console.log(`[bot] prompt cache: ${known} hit / ${read} miss · out ${written}`)
}

/** Runs the calls one after another: what the first one reads can change what the second one may do. */
async function resultsOf(calls: readonly RequestedCall[], turn: Turn): Promise<ChatMessage[]> {
  const readable = calls.filter((call) => call.ok)
  const orderOf = (call: RequestedCall) => {
    const tool = toolNamed(call.name)
    return tool?.writes === false && tool.mayEndTurn === true
      ? -1
      : Number(call.ok && comesLast(call, readable))
  }
  turn.calls.push(...readable)
  const results: ChatMessage[] = []
  // What has failed may no longer be wanted. What waits on a card may be the copy of what goes in the next reply.
  if (turn.held.size === 0) turn.notMade.clear()
  for (const call of calls.toSorted((one, other) => orderOf(one) - orderOf(other))) {
    results.push({ role: 'tool', tool_call_id: call.id, content: await resultOf(call, turn) })
    if (turn.handOff) break
  }
  return results
}

async function resultOf(call: RequestedCall, turn: Turn): Promise<string> {
  const { name } = call
  if (!call.ok) {
    console.warn(`[bot] the arguments for ${name} can't be read`)
    recordNotMade({ name, args: {} }, turn, { isRead: false })
    return `The arguments for ${name} were not valid JSON (${call.error}). Call it again with ONE valid JSON object — escape newlines inside strings as \\n, no trailing commas, no code fences.`
  }
  const { text, done } = await callTool({ name, args: call.args }, turn)
  if (!done) turn.calls.splice(turn.calls.indexOf(call), 1)
  return text || 'It gave nothing back.'
}

function forTheUser(said: string, { images }: Turn): string {
  const plain = withoutLeakedCall(said)
  return images.length > 0 ? withoutPartLabels(plain) : plain
}
