// What a model's reply has beside the words for the user: answers to tap, facts to remember, and what should not be there.

import { list } from '../../shared/untrusted.ts'
import { takeChips } from '../chat/chips.ts'
import { objectIn } from '../gateway/reply-json.ts'

/** Up to its closing fence, or to the end where the model forgot that. */
const MEMORY_BLOCK = /```memory([\s\S]*?)(?:```|$)/gi

/** The memories are as the model wrote them. */
export function takeReplyApart(content: string): { text: string; chips: string[]; memories: unknown[] } {
  let memories: unknown[] = []
  const said = content.replace(MEMORY_BLOCK, (_, body: string) => {
    if (memories.length === 0) memories = list(objectIn(body)?.items)
    return ''
  })
  return { ...takeChips(said.trim()), memories }
}

/** The reply without its facts to remember, and these as the model wrote them. */
export function withoutMemories(reply: string): { said: string; memories: string } {
  return {
    said: reply.replace(MEMORY_BLOCK, '').trim(),
    memories: (reply.match(MEMORY_BLOCK) ?? []).join('\n'),
  }
}

/** The marks of a call that the model wrote as words, so that nothing was called. */
const LEAKED_CALL = /[<＜]?[|｜]\s*DSML\s*[|｜]|<\|?tool_calls?>|<｜tool▁calls?/i
/** The same, cut off after its first marks. */
const LEAKED_START = /(?:^|(?<=\s))[<＜][<＜|｜\s]{0,20}(?:D|DS|DSM|DSML)?$/

export function hasLeakedCall(reply: string): boolean {
  return LEAKED_CALL.test(reply) || LEAKED_START.test(reply.trimEnd())
}

/** What the model said before it. */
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

/** An answer about a picture has three parts, whose names some models write before them. */
export function withoutPartLabels(reply: string): string {
  return reply.replace(PART_LABEL, '')
}
