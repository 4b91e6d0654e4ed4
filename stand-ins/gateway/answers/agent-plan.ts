// Plans by simple rules which coding agents a message puts to work. A real model understands more.

import { AGENT_PROFILES, type AgentId } from '../../../src/shared/agent-profiles.ts'
import { dayOf, minuteOfDay, timeOfMinutes } from '../../../src/shared/dates/days.ts'
import { readTimes } from '../../../src/shared/dates/read-times.ts'

const NAME = /@?\b(?:(claude(?: code)?)|(codex(?: cli)?)|(antigravity|agy|gemini)|(cursor(?: agent)?))\b/gi
const IDS: AgentId[] = ['claude', 'codex', 'gemini', 'cursor']

/** What stands before the name of somebody who is asked to do something, in five languages. */
const HANDS_TO =
  /(?:\b(?:ask|let|have|get|tell|use|(?:give|pass|hand|leave) .{1,20}\bto|lass|frag(?: bitte)?|gib .{1,20}\ban|deja que|pide a|laisse|demande à)\s+|(?:让|叫|请|用|派|换|交给|问|给)\s*)$/i
const DENIES = /(?:n['’]t|\bnot|\bnever)\s+\w+\s+$|(?:[别刚在]|不要)[让叫请用给]\s*$/i
/** "Claude, …" and "…, and Codex writes the tests". */
const BEGINS = /(?:^|[,.;:!?，。；：]|\b(?:and|then|und|y|et)|然后|再)\s*$/i
/** What follows the name when the message is only about the agent. */
const IS_TOPIC =
  /^\s*(?:[^\p{L}\p{N}]*$|['’]s\b|(?:is|was|are|has|said|did|wrote|finished|ist|hat|es|est|and|und|codex|claude)\b|[比的说是刚和与])/iu
/** Somebody else, such as Claude Monet. */
const SURNAME = /^ (?!Code\b)\p{Lu}\p{Ll}/u
/**
 * What stands before a time that the work is about: "why the backup fails every night", "the test that fails on
 * Monday", "change the deadline to Friday", 'replace "Thursday" with "Friday"'.
 */
const IS_ABOUT =
  /(?:\bwhy\b|\bwhat time\b|\b(?:that|which) \w+s\b|为什么)[^,;.，；。]*$|(?:\b(?:to|for)|改[到成为])\s*$|["“「]$/i
/** What stands between two agents that are asked to do the same. */
const JOINS = /^\s*(?:[,、&]|and|und|y|et|和|与|跟)\s*$/i
const LEANS = /\b(?:it|that|this|same|again|continue|es|das|lo|ça)\b|继续|这|那|同样/i
/** Times in languages in which nothing here can read them. */
export const LATER_ELSEWHERE =
  /(?<!\p{L})(?:(?:über)?morgen|heute (?:abend|nacht)|in \d+ (?:minuten|stunden|tagen)|jeden|mañana|esta noche|cada|demain|ce soir|chaque)(?!\p{L})/iu
const MANAGES_TASK = /\b(?:remind me|routine|scheduled task)\b|提醒我|定时任务/i
const NEEDS_RESULT = /\bthen\W+(?:\w+\W+)?$|(?:然后|再|完)[让叫请]?\s*$/i

interface Part {
  agent: AgentId
  task: string
  /** The part works on the result of the one before. */
  isNext: boolean
}

/** The agents that a message asks without an "@", each with its part of the work. */
export function partsFor(message: string): Part[] {
  const asked: { agent: AgentId; before: string; end: number }[] = []
  for (const name of message.matchAll(NAME)) {
    const agent = IDS[name.slice(1).findIndex(Boolean)]!
    const [before, end] = [message.slice(0, name.index), name.index + name[0].length]
    const last = asked.at(-1)
    if ((last && JOINS.test(before.slice(last.end))) || isAsked(message, before, end)) {
      asked.push({ agent, before, end })
    }
  }
  return asked.map(({ agent, before }, at) => {
    const isJoined = (next: number) =>
      JOINS.test(message.slice(asked[next]!.end, asked[next + 1]?.before.length))
    let last = at
    while (last < asked.length - 1 && isJoined(last)) last++
    const task = message
      .slice(asked[last]!.end, asked[last + 1]?.before.length)
      .replace(/^[\s,:，：]*(?:to\s)?/i, '')
      .replace(/(?:[\s,，;；]|\b(?:and|then|have|let|ask|und)\b|然后|再|[让叫请])+$/i, '')
    return { agent, task: task.length > 1 ? task : message, isNext: NEEDS_RESULT.test(before) }
  })
}

function isAsked(message: string, before: string, end: number): boolean {
  if (HANDS_TO.test(before)) return !DENIES.test(before)
  const after = message.slice(end, end + 12)
  return BEGINS.test(before) && !IS_TOPIC.test(after) && !SURNAME.test(after)
}

/** Whether a message wants something for later, or again and again. */
export function isLater(message: string, now = new Date()): boolean {
  const [today, clock] = [dayOf(now.getTime()), timeOfMinutes(minuteOfDay(now))]
  const isAhead = readTimes(message, now).some(({ index, words, from, time = '', repeats }) => {
    const isAtEdge = [message.slice(0, index), message.slice(index + words.length)].some(
      (rest) => !/[\p{L}\p{N}]/u.test(rest),
    )
    const isToCome = repeats || (from ?? today) > today || ((from ?? today) === today && time > clock)
    return isToCome && ((from && time) || isAtEdge) && !IS_ABOUT.test(message.slice(0, index))
  })
  return isAhead || LATER_ELSEWHERE.test(message) || MANAGES_TASK.test(message)
}

/** Whether a message can't be understood without the one before. */
export const refersBack = (message: string) => message.length < 40 && LEANS.test(message)

/** `given` is the question of the application. Of several agents with an "@", the application knows by itself who does what. */
export function planAgents(given: string): object {
  const [, message = '', tagged = ''] = /^Message: ([\s\S]*?)\nADDRESSED with @: (.*)$/m.exec(given) ?? []
  const plan = (mode: string, parts: Part[] = []) => ({
    mode,
    steps: parts.map(({ agent, task, isNext }, at) => ({
      id: 'abcd'[at],
      agent,
      task,
      after: isNext && at > 0 ? ['abcd'[at - 1]] : [],
    })),
    not_working: [],
    refers_back: refersBack(message),
  })
  if (isLater(message.replace(NAME, ' '))) return plan('later')
  if (tagged !== 'none') {
    const tags = tagged.split(', ').filter((id): id is AgentId => id in AGENT_PROFILES)
    return tags.length === 1 ? plan('single', [{ agent: tags[0]!, task: message, isNext: false }]) : {}
  }
  const parts = partsFor(message)
  if (parts.length === 0) return plan('none')
  if (parts.length === 1) return plan('single', parts)
  if (parts.some(({ isNext }) => isNext)) return plan('chain', parts)
  return plan(parts.every(({ task }) => task === parts[0]!.task) ? 'together' : 'split', parts)
}
