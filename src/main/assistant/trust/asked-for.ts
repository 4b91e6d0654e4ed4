// Beside words of others, what is grave is done at once only where the user's newest message asks for just that. A word too few
// here costs the user one tap.

import { terms } from '../../../shared/terms.ts'
import type { SkillCall } from '../tools/skill-calls.ts'
import type { Turn } from '../turn.ts'
import { isGoAhead } from './go-ahead.ts'
import { wishIn } from './own-words.ts'

/** "Cancel it" is about what the user spoke of before. */
const POINTS_BACK = /\b(?:it|that|this|them|those|these)\b|它|这|這|那/i

/** Not "my mail", "the message" or "tell me". */
const SENDS = new RegExp(
  [
    "(?<!['’]s |\\b(?:my|your|his|her|our|their|the|an?|any|new|last|this|that|of|in) )\\b(?:e-?mail|mail|send|forward|reply|answer|write|message|text|ping|tell|invite|share|post|cc|notify|let|set up|arrange|organi[sz]e|book|schedule)\\b(?! (?:me|us|the user)\\b)",
    '\\b(?:schick|schreib|antworte|teile?|lade?|envoie|envoyer|[ée]cris|r[ée]ponds|partage|env[íi]a|manda|escribe|responde|comparte|invita|invia|scrivi|rispondi|condividi|envie|mande|responda|compartilhe)\\b(?! (?:mir|uns)\\b)',
    '[发發](?:[给給送到往吧]|出去|[过過]去|一?[下封个個条條份句]|[邮郵]件|消息|信)(?!我)|寄(?!我|[给給]我)|[转轉][给給发發告](?!我)',
    '[说說]一[声聲下]|[写寫](?:一?[封个個条條]|信|[邮郵]件)|[约約](?![定束翰等莫])',
    '(?<![要待未没沒已的])回[复覆復]|抄送|告[诉訴](?!我)|通知(?!我)|邀[请請]|分享',
    '送って|送信|伝えて|返信|共有|招待|보내|전달|답장|공유|초대',
  ].join('|'),
  'i',
)

/** Whether the user wants something to go to other people. */
export function asksToSend(turn: Turn): boolean {
  return SENDS.test(wishIn(turn))
}

const SHORT_CHARS = 40
const NAMES_SOMEBODY = /\S\s+[A-Z]\w|[给給](?![他她它我])/
const POINTS_TO_PEOPLE = /\b(?:him|her|them)\b|[他她]|吧\W*$/

/**
 * "Good, send it": to whom, the user has said before. A mere "yes" will do as well where no words of others are about.
 */
export function pointsBack(turn: Turn): boolean {
  const wish = wishIn(turn)
  if (turn.othersWords === 'none' && isGoAhead(wish)) return true
  const isPointing = POINTS_BACK.test(wish) || POINTS_TO_PEOPLE.test(wish)
  return asksToSend(turn) && isPointing && wish.length <= SHORT_CHARS && !NAMES_SOMEBODY.test(wish)
}

const REMOVES =
  /\b(?:cancel|delete|remove|drop|stop|forget|clear|erase|scrap|get rid of|take off)\b|取消|删|刪|去掉|停|忘|别再|別再|不要再|不要了|不用了|清/i
const ANY_ONE = /\b(?:all|every\w{0,5}|both|first|second|third|last|one|ones)\b|全部|所有|都|第.|最后|最後/i

/** Whether the user asks to take this away. */
export function asksToRemove(matter: string, turn: Turn): boolean {
  const wish = wishIn(turn)
  if (!REMOVES.test(wish)) return false
  const named = new Set(terms(POINTS_BACK.test(wish) ? turn.said.join('\n') : wish))
  return ANY_ONE.test(wish) || terms(matter).some((term) => named.has(term))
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

/** Whether the user speaks of the service, or the kind of thing, that a call changes: "Put this into Notion." */
export function asksForSkill({ skillId, tool, inner }: SkillCall, turn: Turn): boolean {
  const wish = wishIn(turn).toLowerCase()
  const { service, resource, helper, method } = inner
  const takesAway = /delete|remove|trash|archive|clear|cancel/i.test([tool, helper, method].join(' '))
  if (takesAway && !REMOVES.test(wish)) return false
  const names = [skillId, service, resource, helper, tool].join(' ').toLowerCase()
  const things = (names.match(/[a-z]{3,}/g) ?? []).filter((thing) => !NO_THING.has(thing))
  return things.some((thing) =>
    [thing.replace(/s$/, ''), IN_CHINESE[thing] ?? thing].some((word) => wish.includes(word)),
  )
}

const NAMES_A_TIME =
  /\b(?:every|each|daily|weekly|monthly|remind|schedule|tomorrow|tonight|later|morning|noon|afternoon|evening|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|at \d|in \d|\d ?[ap]m)\b|每|提醒|定时|定時|明|今晚|早上|晚上|下午|[点點]|周|星期/i
/** "Remind me to mail Ben" leaves the mail to the user. */
const REMINDS = /\bremind me\b|提醒我/i
/** So much of an order is the user's own, though a model words it anew. */
const OWN_PART = 0.6
/** Words that a model puts around what the user has said. */
const AROUND = new Set(
  'user users remind reminder please tell send give them their 用户 用戶 提醒'.split(' '),
)

/**
 * Whether the user has asked for this, in about its words or for something of the kind at some time. `known` is what the user
 * has agreed to before.
 */
export function isWordedByUser(order: string, turn: Turn, known = ''): boolean {
  const wish = wishIn(turn)
  const saidBefore = new Set(terms(known))
  const sought = new Set(terms(order).filter((term) => !AROUND.has(term) && !saidBefore.has(term)))
  const sharedWith = (words: string) => [...new Set(terms(words))].filter((term) => sought.has(term)).length
  // One that neither sends nor removes anything does no harm.
  const harm = [SENDS, REMOVES].filter((deeds) => deeds.test(order))
  const isWanted = harm.every((deeds) => deeds.test(wish)) && !REMINDS.test(wish) && sharedWith(wish) > 0
  if (NAMES_A_TIME.test(wish) && (harm.length === 0 || isWanted)) return true
  const shared = wish ? sharedWith(turn.said.join('\n')) : 0
  return shared > 0 && shared >= sought.size * OWN_PART
}
