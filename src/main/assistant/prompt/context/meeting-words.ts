// Patterns that recognise when a message refers to one particular meeting.

const anyOf = (...forms: string[]) => `(?:${forms.join('|')})`

/** 会 means "meeting", but also "will", as in 明天会下雨 ("it will rain tomorrow"). The words around it decide. */
export const CHINESE_MEETING = anyOf(
  // Not 会议室, a room.
  '会议(?!室)',
  // 开会, 这个会, 什么会; not 为什么会, 有会员.
  '(?<=[的个场次开有些周例晨站]|(?<!为)什么)会(?!不会|议|员|计|话|客|费)',
  // 会上说, 会决定, and 会 at the end; not 会上涨.
  '会(?=上(?![涨升班线学来去])|里|[说讲聊谈]了|决定|讨论|[\\s，,。.？?！!]|$)',
)

export const ENGLISH_MEETING = anyOf(
  ...['meeting', 'call', 'sync', 'stand-?up', 'interview', '1:1', 'one-on-one'],
  ...['session', 'conversation', 'discussion', 'chat with'],
)

const CHINESE_MOMENT = anyOf(
  ...['[那这]个', '上一?次', '最近一次', '刚[才刚]', '[昨前今]天', '上周'],
  ...['(?:周|星期)[一二三四五六日天]', '\\d{1,2}[月号日]'],
)

const ENGLISH_MOMENT = anyOf(
  ...['the', 'that', 'this', 'last', 'our', 'my'],
  "(?:yesterday|today|monday|tuesday|wednesday|thursday|friday)(?:['’]?s)?",
)

const WORD = "[\\w'’-]{1,20}\\s"
/** Some words between "the" and "call", as in "the last pricing call", but not "remind me that I should call Ann". */
const FEW_WORDS = `(?:(?!(?:i|we|you|he|she|they|me|to|and|or|an?|should|will|can|must|have|need)\\b)${WORD}){0,3}`

const PARTICULAR = new RegExp(
  anyOf(
    // 昨天跟李娜的会 ("yesterday's meeting with Li Na")
    `${CHINESE_MOMENT}[^。.!?\\n]{0,12}${anyOf(CHINESE_MEETING, '讨论', '电话', '面试', '沟通', '评审', '访谈', 'call')}`,
    ...['会上(?![涨升班线学来去])', '会里', '[那这]场', '纪要里'],
    // "Yesterday's pricing call"
    `\\b${ENGLISH_MOMENT}\\s${FEW_WORDS}${ENGLISH_MEETING}\\b`,
    '\\b(?:in the meeting|on the call|we (?:just )?(?:talked|discussed|decided|agreed)|just now)\\b',
    // "I just had a call with Ann", but not "I just had lunch".
    `\\bjust (?:finished|had)\\b(?=\\W{0,5}$|[^.!?\\n]{0,20}\\b${ENGLISH_MEETING}\\b)`,
  ),
  'i',
)

/** Messages about a future meeting, which has no record yet, and those that ask for a list of meetings. */
const OTHERS = new RegExp(
  anyOf(
    // "Prepare for the pricing call"
    `\\b(?:(?:prepare|late|agenda|invit\\w{1,6}|room) (?:for|to)|record(?:ing)?|cancel|move|reschedule|postpone|join)\\s(?:the|this|that|my|our)\\s(?:${WORD})?${ENGLISH_MEETING}\\b`,
    '\\b(?:tomorrow|upcoming|next\\s(?:week|month|\\w+day|meeting|call))\\b',
    ...['(?:准备(?:一下)?|取消|推迟|开始录)[这那]', '会议?(?:取消|推迟|改到)'],
    ...['[明后]天', '下周', '下个?月', '待会'],
    // 昨天有哪些会 ("which meetings were there yesterday")
    `(?:哪些|哪几[个场]|[几多]少?[个场]|什么|有)${CHINESE_MEETING}`,
  ),
  'i',
)

export function speaksOfMeeting(message: string): boolean {
  return PARTICULAR.test(message) && !OTHERS.test(message)
}

const LATEST = new RegExp(
  anyOf(
    `(?:上一?次|最近一次|刚[才刚]).{0,6}${CHINESE_MEETING}`,
    `\\b(?:last|latest|most recent)\\s${FEW_WORDS}${ENGLISH_MEETING}\\b`,
  ),
  'i',
)

export function asksForLatest(message: string): boolean {
  return LATEST.test(message)
}

export function saysJustNow(message: string): boolean {
  return /刚[才刚]|\bjust (?:now|finished|had|talked)\b/i.test(message)
}
