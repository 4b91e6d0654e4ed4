// Tells which coding agents a message names, and which of those with an "@" are to work. Whether somebody is asked
// without an "@" is left to a model: people say it in every language.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { joins } from './agent-mentions.ts'
import { coverOthersWords, findNames, fixNameTypos, type NameHit } from './agent-names.ts'

/** This much of a message before and after a name tells whether its agent is to work. */
const NEAR_CHARS = 80

/** What follows a name when the message is about something that the agent has said or done. */
const ITS_WORK =
  /^\s*(?:的|说[的得过了]|讲的|写[的得了过]|做[的得了过]|改[的得了过]|给的|查[的得了过]|回答[的得]|刚才|刚刚|上面|之前|昨天)|^['’]s\b(?! (?:opinion|take|thoughts|feedback|help)\b)|^\s+(?:just|already|recently)\s+(?:said|wrote|did|made|\w+ed)\b|^\s+(?:said|wrote|did|says|thinks|thought|got)\b/i

/** "Don't ask @claude", 别让 @claude 改. */
const LEAVES_OUT =
  /(?:\b(?:not|without|instead of|rather than)|n['’]t (?:ask|let|use|have)|(?:别|不要|不用)[让叫请用]?|除了)\s*$/i

/** An agent with an "@" that is to do something. */
export interface Ask extends NameHit {
  /** Whether the agent isn't asked together with others. */
  isAlone: boolean
}

/** The agents with an "@", in their order. Those whose work the message speaks of, and those that it leaves out, are not asked. */
export function asksIn(text: string): Ask[] {
  const own = coverOthersWords(text)
  const groups: NameHit[][] = []
  for (const hit of findNames(own).filter(({ at }) => at)) {
    const last = groups.at(-1)?.at(-1)
    if (last && joins(own.slice(last.end, hit.index))) groups.at(-1)!.push(hit)
    else groups.push([hit])
  }
  return groups.flatMap((group) => {
    const [{ index }, { end }] = [group[0]!, group.at(-1)!]
    if (LEAVES_OUT.test(own.slice(Math.max(0, index - NEAR_CHARS), index))) return []
    // "@codex, is @claude's answer right?" only asks Codex.
    const asked = ITS_WORK.test(own.slice(end, end + NEAR_CHARS)) ? group.slice(0, -1) : group
    const isAlone = new Set(asked.map(({ id }) => id)).size === 1
    return asked.map((hit) => ({ ...hit, isAlone }))
  })
}

const LEAD_IN =
  /(?:[,，;；。]\s*)?(?:(?:然后|接着|最后|完了|做完|之后|并且?|同时|再|先|(?<!\w)(?:and then|after that|and|then))[\s,，]*)?(?:(?:让|叫|请|麻烦|(?<!\w)(?:have|let|ask|tell|get))\s*)?$/i

/** Where the words begin with which the message turns to the agent at `index`: ", then let " in "Do it, then let @codex test". */
export function leadIn(text: string, index: number): number {
  const start = Math.max(0, index - 40)
  return start + LEAD_IN.exec(text.slice(start, index).trimEnd())!.index
}

/** The agents that a message names, in their order. Nobody means one by "cc" without an "@". */
export function namedAgents(text: string): AgentId[] {
  const own = coverOthersWords(fixNameTypos(text))
  const hits = findNames(own).filter(({ at, index, end }) => at || !/^cc$/i.test(own.slice(index, end)))
  return [...new Set(hits.map(({ id }) => id))]
}
