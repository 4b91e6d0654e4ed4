// Beside words of others, what is grave is done at once only where the user's newest message asks for just that. A word too few
// here costs the user one tap.

import { terms } from '../../../shared/words/terms.ts'
import type { SkillCall } from '../tools/skills/known-skill.ts'
import type { Turn } from '../turn.ts'
import { speaksOfSending } from './asks-to-send.ts'
import { agreedWishes, asksTo, isTap, wishesIn, wishIn } from './own-words.ts'
import { speaksOf } from './speaks-of.ts'

/** "Cancel it" is about what the user spoke of before. */
const POINTS_BACK = /\b(?:it|that|this|them|those|these)\b|它|这|這|那/i

const REMOVES =
  /\b(?:cancel|delete|remove|drop|stop|forget|clear|erase|scrap|get rid of|take off|no longer|don['’]?t (?:need|want))\b|取消|删|刪|去掉|停|忘|[别別]再|不要再|不要了|不用|不需要|清/gi
const ANY_ONE =
  /\b(?:to-?dos|all|every\w{0,5}|both|first|second|third|last|one|ones)\b|全部|所有|都|第.|最后|最後/i

/** Whether the user asks to take this away. */
export function asksToRemove(matter: string, turn: Turn): boolean {
  if (!asksTo(REMOVES, wishesIn(turn))) return false
  return ANY_ONE.test(wishIn(turn)) || isMeant(matter, turn)
}

/** Whether the newest message is about this. */
export function isMeant(matter: string, turn: Turn): boolean {
  const wish = wishIn(turn)
  const named = new Set(terms(POINTS_BACK.test(wish) ? turn.said.join('\n') : wish))
  return terms(matter).some((term) => named.has(term))
}

/** What Chinese calls the things of services, whose names are English. */
const IN_CHINESE: Record<string, string> = {
  sheets: '表',
  docs: '文档',
  drive: '云盘',
  calendar: '日',
  page: '页',
  draft: '草稿',
}
const NO_THING = new Set('run new create update delete remove add set get apple google gws'.split(' '))

/**
 * Whether the user speaks of the service, or the kind of thing, that a call changes: "Put this into Notion." They may also call
 * the thing by its `name`.
 */
export function asksForSkill({ skillId, tool, inner }: SkillCall, turn: Turn, name = ''): boolean {
  const wish = wishIn(turn).toLowerCase()
  const { service, resource, helper, method } = inner
  const deed = [tool, helper, method].join(' ')
  const takesAway = /delete|remove|trash|archive|clear|cancel/i.test(deed)
  if (takesAway && !asksTo(REMOVES, wishesIn(turn))) return false
  if (isMeant(name, turn)) return true
  // It may take the place of all that stands there.
  if (/update|replace|overwrite|patch/i.test(deed) && !speaksOf('changing', turn)) return false
  const names = [skillId, service, resource, helper, tool].join(' ').toLowerCase()
  const things = (names.match(/[a-z]{3,}/g) ?? []).filter((thing) => !NO_THING.has(thing))
  return things.some((thing) =>
    [thing.replace(/s$/, ''), IN_CHINESE[thing] ?? thing].some((word) => wish.includes(word)),
  )
}

const NAMES_A_TIME =
  /\b(?:every|each|daily|weekly|monthly|remind|schedule|tomorrow|tonight|later|morning|noon|afternoon|evening|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|at \d|in \d|\d:\d\d|\d ?[ap]m)\b|每|提醒|定时|定時|明|今晚|早上|晚上|下午|[点點]|周|星期/i
export const namesTime = (turn: Turn) => NAMES_A_TIME.test(agreedWishes(turn).join(' '))

/** "Remind me to mail Ben" leaves the mail to the user. */
const REMINDS = /\bremind me\b|提醒我/i
const speaksOfRemoving = (text: string) => text.search(REMOVES) >= 0

/** A tap on one of the times that the assistant has offered answers its question about what the user wanted before. */
function wishBehindTime(turn: Turn): string {
  return isTap(turn) && namesTime(turn) ? wishIn({ ...turn, said: turn.said.filter(Boolean) }) : ''
}

/** A task that sets up the next one of its kind invites nobody. */
const PLANS_NEXT = /\bschedule (?:it|this|the (?:next|following|same))\b/gi

/** So much of an order is the user's own, though a model words it anew. */
const OWN_PART = 0.6
/** Words that a model puts around what the user has said. */
const AROUND = new Set(
  'user users remind reminder please tell send give them their 用户 用戶 提醒'.split(' '),
)

/**
 * Whether the user has asked for this, in about its words or for something of the kind at some time. Of a task that they have
 * already, they may also speak by its `title`; `known` is what they have agreed to before.
 */
export function isWordedByUser(order: string, turn: Turn, { known = '', title = '' } = {}): boolean {
  const wish = wishIn(turn) || wishBehindTime(turn)
  const saidBefore = new Set(terms(known))
  const sought = new Set(terms(order).filter((term) => !AROUND.has(term) && !saidBefore.has(term)))
  const sharedWith = (words: string) => [...new Set(terms(words))].filter((term) => sought.has(term)).length
  // One that neither sends nor removes anything does no harm.
  const deeds = order.replace(PLANS_NEXT, '')
  const harm = [speaksOfSending, speaksOfRemoving].filter((doesHarm) => doesHarm(deeds))
  const isWanted = harm.every((doesHarm) => doesHarm(wish)) && !REMINDS.test(wish) && sharedWith(wish) > 0
  if ((NAMES_A_TIME.test(wish) || isMeant(title, turn)) && (harm.length === 0 || isWanted)) return true
  const shared = wish ? sharedWith(turn.said.join('\n')) : 0
  return shared > 0 && shared >= sought.size * OWN_PART
}
