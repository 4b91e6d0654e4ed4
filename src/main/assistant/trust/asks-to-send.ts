// Decides whether the user asks to send something to other people. If a pattern is missing here, the call waits for the
// user's go-ahead, which costs them one tap.

import type { Turn } from '../turn.ts'
import { isGoAhead } from './go-ahead.ts'
import { agreedRequests, asksTo, requestIn } from './own-words.ts'

/** After these words, "mail" and "answer" are no verbs. */
const BEFORE_NOUNS = 'my|your|his|her|our|their|the|an?|any|no|new|unread|last|this|that|which|of|in'

/** Verbs for sending, in several languages, but not "my mail", "the message" or "tell me". */
const SENDS = new RegExp(
  [
    `(?<!['’]s |\\b(?:${BEFORE_NOUNS}) )\\b(?:e-?mail|mail|dm|slack|send|forward|reply|answer|write|message|text|ping|tell|ask|thank|remind|follow up with|check with|invite|share|publish|post|cc|notify|let|set up|drop \\w+ a line|arrange|organi[sz]e|book|schedule)\\b(?! (?:me|us|the user)\\b)`,
    // "Have Ben send me the offer", but not "we have no answer" or "you have to tell me".
    `\\b(?:have (?!(?:i|you|we|they|to|${BEFORE_NOUNS}) )\\w+ (?:to )?|get \\w+ to )(?:e-?mail|send|forward|reply|answer|write|tell|share)\\b`,
    '\\b(?:schick|schreib|antworte|teile?|lade?|envoie|envoyer|[ée]cris|r[ée]ponds|partage|env[íi]a|manda|escribe|responde|comparte|invita|invia|scrivi|rispondi|condividi|envie|mande|responda|compartilhe)\\b(?! (?:mir|uns)\\b)',
    '[发發](?:[给給送到往吧]|出去|[过過]去|一?[下封个個条條份句]|[邮郵]件|消息|信)(?!我)|寄(?!我|[给給]我)|[转轉][给給发發告](?!我)',
    '[说說]一[声聲下]|[跟和].{1,12}[说說](?![过過了好的什])|回(?:[个個封]|一[下个個封])?(?:[邮郵]件|信|消息)|回\\s?\\S{1,12}[:：]|[写寫](?:一?[封个個条條]|信|[邮郵]件)|[约約](?![定束翰等莫])|[问問](?:一?[下问問]|[问問])(?!我)',
    '(?<![要待未没沒已的])回[复覆復]|抄送|告[诉訴](?!我|用[户戶])|通知(?!我|用[户戶])|邀[请請]|分享|[发發][布表]|公[开開]',
    '送って|送信|伝えて|返信|共有|招待|보내|전달|답장|공유|초대',
  ].join('|'),
  'gi',
)

export const speaksOfSending = (text: string) => text.search(SENDS) >= 0

/** Words which show that the assistant shouldn't send anything itself: "I need to send", "Ben wants me to send". */
const BY_OTHERS =
  /(?:\b(?:wants? me|asked me|let me|show me|i(?!(?: would|['’]d) like to)|i['’](?:ll|ve|m|d(?! like to)))\b(?!.*\byou\b)|[让讓]我|我(?:得|要|需要|[应應][该該]|[会會]|想|已[经經]|[刚剛]))[^,;:，；：]{0,40}$/i
/** Words which show that the user only wants to note something: "To-do: mail Ben", 记一下，要发给 Ben. */
const FOR_LATER = /\bremind me\b|(?:\bto-?do|待[办辦])[:：]\s*$|提醒我|[记記](?:一?下|得)/i
const ON_A_LIST =
  /\b(?:on|to|onto|in|into) my (?:\w+ )?(?:to-?dos?|list|pad|notes)\b|[加放记記][到进進入].{0,6}(?:待[办辦]|清[单單]|便[签簽])/i
/** The user wants to see the text first: "Write to Ben, but let me read it first", "Help me write to Ben". */
const SHOWS_FIRST =
  /\bhelp me (?:write|word|answer|reply)\b|\b(?:let|show) me\b.{0,20}\b(?:first|before)\b|\bbefore (?:you send|sending|it goes)|先(?:[给給让讓])我/i

/** Applies to the whole message: "Draft an email to Ben. Show it to me, and don't send it." */
const KEEPS_BACK = /\b(?:don['’]?t|do not) send it\b|(?:不要|[别別])[发發]出去/i

export function asksToSend(turn: Turn): boolean {
  const agreed = agreedRequests(turn)
  if (agreed.some((request) => KEEPS_BACK.test(request))) return false
  const requests = agreed.filter((request) => !SHOWS_FIRST.test(request) && !ON_A_LIST.test(request))
  return asksTo(SENDS, requests, (before) => !BY_OTHERS.test(before) && !FOR_LATER.test(before))
}

const SHORT_CHARS = 40
const NAMES_SOMEBODY = /\S\s+[A-Z]\w|[给給](?![他她它我])/
const POINTS_BACK = /\b(?:it|that|this|them|those|these|him|her)\b|\bsend\W*$|[它他她]|[这這那]|吧\W*$/i

/**
 * Whether the newest message refers to an earlier request to send something, as in "Good, send it". A mere "yes" also
 * counts, but only when the model sees no words of other people.
 */
export function pointsBack(turn: Turn): boolean {
  const request = requestIn(turn)
  if (turn.othersWords === 'none' && isGoAhead(request)) return true
  const isShort = request.length <= SHORT_CHARS && !NAMES_SOMEBODY.test(request)
  return isShort && POINTS_BACK.test(request) && asksToSend(turn)
}
