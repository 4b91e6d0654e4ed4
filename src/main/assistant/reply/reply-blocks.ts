// Separates the text for the user from the rest of a model's reply: chips to tap, facts to remember, and tool calls or
// labels that the model has written by mistake.

import { MEMORY_TYPES } from '../../../shared/contract/bot-memory.ts'
import { list, trimmed } from '../../../shared/untrusted.ts'
import { takeChips } from '../../chat/chips.ts'
import { objectIn, withLabel } from '../../gateway/reply-json.ts'

/** The block ends at its closing fence, or at the end of the reply if the model forgot the fence. */
const MEMORY_BLOCK = /```(?:json[ \t]+)?memory([\s\S]*?)(?:```|$)/gi

const labelled = (reply: string) => withLabel(reply, 'memory', isMemory)

function isMemory({ name, type, body }: Record<string, unknown>): boolean {
  return trimmed(name) !== '' && trimmed(body) !== '' && MEMORY_TYPES.some((known) => known === type)
}

/** The memories are unchecked, as the model wrote them. */
export function splitReply(content: string): { text: string; chips: string[]; memories: unknown[] } {
  let memories: unknown[] = []
  const said = labelled(content).replace(MEMORY_BLOCK, (_, body: string) => {
    if (memories.length === 0) memories = list(objectIn(body)?.items)
    return ''
  })
  return { ...takeChips(said.trim()), memories }
}

/** Separates a reply from its blocks of memories, which stay as the model wrote them. */
export function withoutMemories(written: string): { said: string; memories: string } {
  const reply = labelled(written)
  return {
    said: reply.replace(MEMORY_BLOCK, '').trim(),
    memories: (reply.match(MEMORY_BLOCK) ?? []).join('\n'),
  }
}

/** Marks of a tool call that the model wrote as text. No tool has run then. */
const LEAKED_CALL = /[<＜]?[|｜]\s*DSML\s*[|｜]|<\|?tool_calls?>|<｜tool▁calls?/i
/** The first characters of such a mark at the end of a reply that was cut off. */
const LEAKED_START = /(?:^|(?<=\s))[<＜][<＜|｜\s]{0,20}(?:D|DS|DSM|DSML)?$/

export function hasLeakedCall(reply: string): boolean {
  return LEAKED_CALL.test(reply) || LEAKED_START.test(reply.trimEnd())
}

/** The reply up to the tool call that was written as text. */
export function withoutLeakedCall(reply: string): string {
  const [said = ''] = reply.split(LEAKED_CALL, 1)
  return said.trimEnd().replace(LEAKED_START, '').trim()
}

const LABELS =
  '(?:这是什么|是什么|这是|我按|你可能想要|你大概想要|What it is|What you (?:probably|likely) want|My take|My read)'
const PART_LABEL = new RegExp(
  `^[ \\t]*(?:\\*\\*${LABELS} *[:：]\\*\\*|\\*{0,2}${LABELS}\\*{0,2} *[:：]) *`,
  'gim',
)

/** An answer about a picture has three parts. Some models label them, against the instructions (`IMAGE_TURN_GUIDE`). */
export function withoutPartLabels(reply: string): string {
  return reply.replace(PART_LABEL, '')
}
