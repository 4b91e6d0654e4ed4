// Decides whether the user's newest message asks for exactly what a call would do. When the model also sees words of
// other people, a risky call runs only then. If a pattern here is missing, the call waits for the user's go-ahead, which
// costs them one tap.

import { terms } from '../../../shared/words/terms.ts'
import type { SkillCall } from '../tools/skills/known-skill.ts'
import type { Turn } from '../turn.ts'
import { speaksOfSending } from './asks-to-send.ts'
import { agreedRequests, asksTo, isTap, requestIn, requestsIn } from './own-words.ts'
import { speaksOf } from './speaks-of.ts'

/** Words that refer to an earlier message, as in "cancel it". */
const POINTS_BACK = /\b(?:it|that|this|them|those|these)\b|它|这|這|那/i

const REMOVES =
  /\b(?:cancel|delete|remove|drop|stop|forget|clear|erase|scrap|get rid of|take off|no longer|don['’]?t (?:need|want))\b|取消|删|刪|去掉|停|忘|[别別]再|不要再|不要了|不用|不需要|清/gi
const ANY_ONE =
  /\b(?:to-?dos|all|every\w{0,5}|both|first|second|third|last|one|ones)\b|全部|所有|都|第.|最后|最後/i

/** Whether the user asks to remove the thing that `matter` describes. */
export function asksToRemove(matter: string, turn: Turn): boolean {
  if (!asksTo(REMOVES, requestsIn(turn))) return false
  return ANY_ONE.test(requestIn(turn)) || isMentioned(matter, turn)
}

/** Whether the newest message mentions the thing that `matter` describes. */
export function isMentioned(matter: string, turn: Turn): boolean {
  const request = requestIn(turn)
  const named = new Set(terms(POINTS_BACK.test(request) ? turn.said.join('\n') : request))
  return terms(matter).some((term) => named.has(term))
}

/** Chinese words for the things of a service, which have English names in its calls. */
const IN_CHINESE: Record<string, string> = {
  sheets: '表',
  docs: '文档',
  drive: '云盘',
  calendar: '日',
  page: '页',
  draft: '草稿',
}
const NO_THING = new Set('mcp run new create update delete remove add set get apple google gws'.split(' '))

/**
 * Whether the user asks for a change in the service, or of the kind of thing, that a call changes, as in "Put this into
 * Notion". They may also use the `name` of the thing itself.
 */
export function asksForSkill({ skillId, tool, inner }: SkillCall, turn: Turn, name = ''): boolean {
  const request = requestIn(turn).toLowerCase()
  const { service, resource, helper, method } = inner
  const action = [tool, helper, method].join(' ')
  const takesAway = /delete|remove|trash|archive|clear|cancel/i.test(action)
  if (takesAway && !asksTo(REMOVES, requestsIn(turn))) return false
  if (isMentioned(name, turn)) return true
  // An update may replace everything that is there.
  if (/update|replace|overwrite|patch/i.test(action) && !speaksOf('changing', turn)) return false
  const names = [skillId, service, resource, helper, tool].join(' ').toLowerCase()
  const things = (names.match(/[a-z]{3,}/g) ?? []).filter((thing) => !NO_THING.has(thing))
  return things.some((thing) =>
    [thing.replace(/s$/, ''), IN_CHINESE[thing] ?? thing].some((word) => request.includes(word)),
  )
}

const NAMES_A_TIME =
  /\b(?:every|each|daily|weekly|monthly|remind|schedule|tomorrow|tonight|later|morning|noon|afternoon|evening|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|at \d|in \d|\d:\d\d|\d ?[ap]m)\b|每|提醒|定时|定時|明|今晚|早上|晚上|下午|[点點]|周|星期/i
export const namesTime = (turn: Turn) => NAMES_A_TIME.test(agreedRequests(turn).join(' '))

/** "Remind me to mail Ben" means that the user will write the mail, and not the assistant. */
const REMINDS = /\bremind me\b|提醒我/i
const speaksOfRemoving = (text: string) => text.search(REMOVES) >= 0

/** If the user has tapped a time that the assistant offered, the request is in the message before. */
function requestBehindTime(turn: Turn): string {
  return isTap(turn) && namesTime(turn) ? requestIn({ ...turn, said: turn.said.filter(Boolean) }) : ''
}

/** "Schedule the next one" sounds like an invitation to somebody, but only sets up another task. */
const PLANS_NEXT = /\bschedule (?:it|this|the (?:next|following|same))\b/gi

/** If at least this part of the words in an instruction comes from the user, it counts as theirs. */
const OWN_PART = 0.6
/** Words that a model adds to what the user has said. */
const AROUND = new Set(
  'user users remind reminder please tell send give them their 用户 用戶 提醒'.split(' '),
)

/**
 * Whether the instruction of a scheduled task (`order`) comes from the user: they have used about the same words, or have
 * asked for something at a certain time and the instruction does nothing risky. For a change of an existing task, `title`
 * is its title, and `known` is its earlier instruction, which the user has already agreed to.
 */
export function isWordedByUser(order: string, turn: Turn, { known = '', title = '' } = {}): boolean {
  const request = requestIn(turn) || requestBehindTime(turn)
  const saidBefore = new Set(terms(known))
  const sought = new Set(terms(order).filter((term) => !AROUND.has(term) && !saidBefore.has(term)))
  const sharedWith = (words: string) => [...new Set(terms(words))].filter((term) => sought.has(term)).length
  // An instruction is risky if it sends or removes something. The user must have asked for that.
  const rest = order.replace(PLANS_NEXT, '')
  const harm = [speaksOfSending, speaksOfRemoving].filter((doesHarm) => doesHarm(rest))
  const isWanted =
    harm.every((doesHarm) => doesHarm(request)) && !REMINDS.test(request) && sharedWith(request) > 0
  if ((NAMES_A_TIME.test(request) || isMentioned(title, turn)) && (harm.length === 0 || isWanted)) return true
  const shared = request ? sharedWith(turn.said.join('\n')) : 0
  return shared > 0 && shared >= sought.size * OWN_PART
}
