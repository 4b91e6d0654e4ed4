// Tells which coding agents a message asks to work. An agent that is only talked about gets no work: "Claude's answer is
// wrong", "remind me to ask Codex", "how do I use Gemini?".

import type { AgentId } from '../../../shared/agent-profiles.ts'
import { coverOthersWords, findNames, fixNameTypos, type NameHit } from './agent-names.ts'
import { REVIEW_NEXT } from './ask-words.ts'
import { asksInChinese, isChineseTask } from './asked-in-chinese.ts'
import { asksInEnglish, isEnglishTask } from './asked-in-english.ts'

/** This much of a message before and after a name decides whether the agent is asked. */
const NEAR_CHARS = 80

/** Names that are asked together, or not at all: "claude, codex and gemini". */
interface NameGroup {
  hits: NameHit[]
  /** The words of the same sentence before the names. */
  sentence: string
  /** The words of the same clause before the names. */
  clause: string
  after: string
}

const JOINER = /^\s*(?:[,，、/&+]\s*(?:and\b|or\b|和)?|和|与|跟|及|以及|或者?|and\b|or\b)\s*(?:the\s+)?$/i

function groupNames(own: string, hits: readonly NameHit[]): NameGroup[] {
  const groups: NameHit[][] = []
  for (const hit of hits) {
    const last = groups.at(-1)?.at(-1)
    const between = last ? own.slice(last.end, Math.min(hit.index, last.end + 20)) : ''
    const isNext = JOINER.test(between) || (last?.at && hit.at && between.trim() === '')
    if (last && hit.index - last.end < 20 && isNext) groups.at(-1)!.push(hit)
    else groups.push([hit])
  }
  return groups.map((group) => {
    const { index } = group[0]!
    const { end } = group.at(-1)!
    const before = own.slice(Math.max(0, index - NEAR_CHARS), index)
    const sentence = before.slice(before.search(/[^。！？!?\n]*$/)).replace(/^.*\.\s/, '')
    const clause = sentence.slice(sentence.search(/[^，,；;：:]*$/)).replace(/\bboth\s+$/i, '')
    return { hits: group, sentence, clause, after: own.slice(end, end + NEAR_CHARS) }
  })
}

/** These words begin a new request within a sentence. */
const OPENERS =
  /^[\s\S]*(?:然后|接着|最后|并且|同时|顺便|另外|完了?|之后|以后|好了|先|(?<![别不要])再|\b(?:then|also|plus|afterwards|finally)\b)\s*/i

const GREETINGS =
  /^\W*(?:(?:(?:hey|hi|hello|ok(?:ay)?|so|now|well|thanks|great|yes|no(?=,))\b|好的?|嗨|你好|嘿)\W*)+$/i

/** Reminders, notes and messages to others: what they say is not to be done now. */
const RECORDED =
  /\b(?:remind\w*|reminder|to-?dos?|note (?:that|down|to)|write down|remember(?:ed)? to|forg[eo]t to|e-?mail|text (?!of)\w+ to)\b|提醒|待办|待辦|备忘|備忘|记一下|记下|记住|别忘|告诉(?!我)|通知/i

/** Wishes for the future: the assistant has to remember them. */
const FOR_LATER =
  /\b(?:next time|from now on|in (?:the )?future|always|whenever|every time)\b|^\s*(?:以后|今后|往后|下次|下回|默认)/i

/** What follows the names when the sentence is about something that the agents have said or done. */
const ITS_WORK =
  /^\s*(?:的|说[的得过了]|讲的|写[的得了过]|做[的得了过]|改[的得了过]|给的|查[的得了过]|回答[的得]|刚才|刚刚|上面|之前|昨天)|^['’]s\b(?! (?:opinion|take|thoughts|feedback|help)\b)|^\s+(?:just|already|recently)\s+(?:said|wrote|did|made|\w+ed)\b|^\s+(?:said|wrote|did|says|thinks|thought|got)\b/i
/** What follows them when the sentence is about the agents themselves, or about products with their names. */
const IS_TOPIC =
  /^\s*(?:对吗|对不|靠谱|正确吗|准确吗|还是|比|哪|谁|是什么|是不是|有什么|有没有|怎么[样用装安收]|好用|多少|会员|账号|帐号|官网|订阅|套餐|额度|插件|接口|模型|客户端|价格|教程|好(?:吗|还是|不好)|吗)|^\s+(?:is|was|are|were|has|had|vs\.?|versus|or|installed|working|know|opus|sonnet|haiku|flash|pro|max|plus|api|sdk|app|desktop|pricing|prices?|subscriptions?|accounts?|quota|costs?)(?![\w-])|^\s+v?\d/i
const EMPTY_QUESTION = /^\s*[吗么呢]?\s*[?？]/

function isAsked({ hits, sentence, clause, after }: NameGroup, followsAsk: boolean): boolean {
  if ([ITS_WORK, IS_TOPIC, EMPTY_QUESTION].some((words) => words.test(after))) return false
  if (RECORDED.test(sentence) || FOR_LATER.test(sentence)) return false
  const request = clause.replace(OPENERS, '')
  const isTask = isEnglishTask(after, followsAsk) || isChineseTask(after)
  if (request.trim() === '' || GREETINGS.test(request)) return isTask
  // "Let cursor = 0" is about programming.
  if (!isTask && hits.every(({ id }) => id === 'cursor')) return false
  return asksInChinese(request, after) ?? asksInEnglish(request, after, followsAsk)
}

/** "Don't ask @claude", 别让 @claude 改. */
const LEAVES_OUT =
  /(?:\b(?:not|without|instead of|rather than)|n['’]t (?:ask|let|use|have)|(?:别|不要|不用)[让叫请用]?|除了)\s*$/i

const unique = <Item>(items: readonly Item[]) => [...new Set(items)]

const isCc = (own: string, { at, index, end }: NameHit) => !at && /^cc$/i.test(own.slice(index, end))

/** A name whose agent shall do something. */
export interface Ask extends NameHit {
  /** Whether the agent isn't asked together with others. */
  isAlone: boolean
}

/**
 * The names whose agents are asked to work, in their order. An agent with an "@" is asked, unless the message speaks of its work or
 * leaves it out.
 */
export function asksIn(text: string): Ask[] {
  const own = coverOthersWords(text)
  // Nobody means an agent by "cc" alone.
  const groups = groupNames(
    own,
    findNames(own).filter((hit) => !isCc(own, hit)),
  )
  let followsAsk = false
  return groups.flatMap((group) => {
    const isAlone = new Set(group.hits.map(({ id }) => id)).size === 1
    const counts = isAsked(group, followsAsk)
    followsAsk ||= counts
    const isLeftOut = ITS_WORK.test(group.after) || LEAVES_OUT.test(group.clause)
    return group.hits.filter(({ at }) => counts || (at && !isLeftOut)).map((hit) => ({ ...hit, isAlone }))
  })
}

const LEAD_IN =
  /(?:[,，;；。]\s*)?(?:(?:然后|接着|最后|完了|做完|之后|并且?|同时|再|先|(?<!\w)(?:and then|after that|and|then))[\s,，]*)?(?:(?:让|叫|请|麻烦|(?<!\w)(?:have|let|ask|tell|get))\s*)?$/i

/** Where the words begin with which the message turns to the agent at `index`: ", then let " in "Do it, then let Codex test". */
export function leadIn(text: string, index: number): number {
  const start = Math.max(0, index - 40)
  return start + LEAD_IN.exec(text.slice(start, index).trimEnd())!.index
}

/**
 * The names in a text, in their order. "cursor" and "cc" are everyday words: without "@", they count only if the agent is
 * asked to do something.
 */
function nameHits(text: string): NameHit[] {
  const own = coverOthersWords(text)
  const asked = new Set(asksIn(text).map(({ index }) => index))
  const isWord = ({ index, end }: NameHit) => /^(?:cc|cursor)$/i.test(own.slice(index, end))
  return findNames(own).filter(
    (hit) =>
      hit.at || !isWord(hit) || asked.has(hit.index) || REVIEW_NEXT.test(own.slice(hit.end, hit.end + 14)),
  )
}

/** The agents that a message names, in their order. */
export function namedAgents(text: string): AgentId[] {
  return unique(nameHits(fixNameTypos(text)).map(({ id }) => id))
}

/** The agents that a message asks to work or names with an "@", in their order. No other agent may get work. */
export function askedAgents(text: string): AgentId[] {
  const typed = fixNameTypos(text)
  const asked = new Set(asksIn(typed).map(({ index }) => index))
  const hits = findNames(coverOthersWords(typed))
  return unique(hits.filter((hit) => hit.at || asked.has(hit.index)).map(({ id }) => id))
}

/** Whether a model has to work out who does what. One agent with an "@" and nobody else is clear without it. */
export function plannerNeeded(text: string, tagged: readonly AgentId[]): boolean {
  if (tagged.length > 1) return true
  return namedAgents(text).some((id) => !tagged.includes(id))
}

const POINTS_BACK =
  /刚才|刚刚|上面|上一|之前|前面|说的|说得|的回答|的结果|的分析|的说法|的方案|\b(?:previous|last|earlier|above|said|answer|result)\b/i

/** Whether a text refers to something that was said or done before. */
export function pointsBack(text: string): boolean {
  return POINTS_BACK.test(text)
}
