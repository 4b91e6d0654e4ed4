// Tells which coding agents a message names, and which of them it asks to work: "let Claude look", and not "Claude's answer is good".

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { joins } from './agent-mentions.ts'
import { coverOthersWords, findNames, fixNameTypos, type NameHit } from './agent-names.ts'
import { REVIEW_NEXT } from './ask-words.ts'

/** This much of a message before and after a name tells whether its agent is asked. */
const NEAR_CHARS = 40

const ASK_BEFORE =
  /(?:让|叫|请|麻烦|派给?|交给|(?<=^|[,，。；;\n]\s?)给|(?<![在正])用|换|问问?|找|\b(?:ask|have|let|tell|get|use|try|could|can|would|will|please|want|need)(?: both)?|\b(?:pass|give|hand|leave)\b.{1,20} to)\s*$/i
/** "Don't let Claude …" and 我刚让 claude … ask for nothing. */
const NOT_ASKED =
  /(?:(?:刚刚?|刚才|已经|昨天|之前|上次|前面|别|不要|不用)\s*(?:让|叫|请|用|交给)|(?:n['’]t|\bnot|\bnever) (?:ask|have|let|tell|use|want|need))\s*$/i
const QUESTION_BEFORE = /\b(?:what|is|was|did|does|whose?|which|how|why)\s+$/i
const OPENS_CLAUSE =
  /(?:^|[，,；;。.!?！？:：\n]|然后|接着|最后|先|再|并且|同时|顺便|完了|做完|之后|\b(?:and|then|also|plus|hey|hi|hello|ok))\s*$/i
/** What follows a name when the message is about something that the agent has said or done. */
const ITS_WORK =
  /^\s*(?:的|说[的得]|[讲写做改给查]的|回答|刚才|上面|之前|对吗|对不|靠谱|正确吗|准确吗)|^['’]s\b|^\s(?:said|wrote|did|says|thinks|got|(?:is|was) (?:right|correct))\b/i

const before = (own: string, { index }: NameHit) => own.slice(Math.max(0, index - NEAR_CHARS), index)
const after = (own: string, { end }: NameHit) => own.slice(end, end + NEAR_CHARS)

function isAsked(own: string, hit: NameHit): boolean {
  const words = before(own, hit)
  if (NOT_ASKED.test(words) || QUESTION_BEFORE.test(words)) return false
  return hit.at || ASK_BEFORE.test(words) || OPENS_CLAUSE.test(words)
}

/** The name of an agent that is to do something. */
export interface Ask extends NameHit {
  /** Whether the agent isn't asked together with others. */
  isAlone: boolean
}

/** The names of the agents that a message asks, in their order. Of "Claude and Codex", both are asked, or neither. */
export function asksIn(text: string): Ask[] {
  const own = coverOthersWords(text)
  const groups: NameHit[][] = []
  for (const hit of findNames(text)) {
    const last = groups.at(-1)?.at(-1)
    if (last && joins(own.slice(last.end, hit.index))) groups.at(-1)!.push(hit)
    else groups.push([hit])
  }
  return groups.flatMap((group) => {
    if (!isAsked(own, group[0]!)) return []
    const asked = group.filter((hit) => !ITS_WORK.test(after(own, hit)))
    const isAlone = new Set(asked.map(({ id }) => id)).size === 1
    return asked.map((hit) => ({ ...hit, isAlone }))
  })
}

const idsOf = (hits: readonly NameHit[]) => [...new Set(hits.map(({ id }) => id))]

export const askedAgents = (text: string): AgentId[] => idsOf(asksIn(fixNameTypos(text)))

/** The agents that a message names, in their order. "Move the cursor" names none. */
export function namedAgents(typed: string): AgentId[] {
  const text = fixNameTypos(typed)
  const isEverydayWord = (hit: NameHit) => text.slice(hit.index, hit.end).toLowerCase() === 'cursor'
  const isMeant = (hit: NameHit) => ASK_BEFORE.test(before(text, hit)) || REVIEW_NEXT.test(after(text, hit))
  return idsOf(findNames(text).filter((hit) => !isEverydayWord(hit) || isMeant(hit)))
}

/** Whether a model has to find out who does what. With one "@" and no other name, that is plain. */
export function plannerNeeded(text: string, tags: readonly AgentId[]): boolean {
  return tags.length > 1 || namedAgents(text).some((id) => !tags.includes(id))
}

const TOLD_TO = /^\s*[,，]?\s*(?:来|去|帮我|帮忙|负责|please\b|(?:can|could|would) you\b)/i

/** The first agent that a message asks in plain words without an "@": "ask Codex to …", "Claude, can you …". */
export function bareAsk(text: string): AgentId | null {
  const own = coverOthersWords(text)
  const isPlain = (hit: NameHit) => ASK_BEFORE.test(before(own, hit)) || TOLD_TO.test(after(own, hit))
  return asksIn(text).find(isPlain)?.id ?? null
}

const LEAD_IN =
  /(?:[,，;；。]\s*)?(?:(?:然后|接着|最后|完了|做完|之后|并且?|同时|再|先|(?<!\w)(?:and then|after that|and|then))[\s,，]*)?(?:(?:让|叫|请|麻烦|(?<!\w)(?:have|let|ask|tell|get))\s*)?$/i

/** Where the words begin with which the message turns to the agent at `index`: ", then let " in "Do it, then let @codex test". */
export function leadIn(text: string, index: number): number {
  const start = Math.max(0, index - 40)
  return start + LEAD_IN.exec(text.slice(start, index).trimEnd())!.index
}
