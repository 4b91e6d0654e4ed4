// The words with which people speak of one particular meeting.

/** 会 is a meeting, but also "will": 明天会下雨. What stands around it tells, and 会议室 is a room. */
export const CHINESE_MEETING =
  '(?:会议(?!室)|(?:(?<=[的个场次开有些周例晨站])|(?<=(?<!为)什么))会(?!不会|议|员|计|话|客|费)|会(?=上(?![涨升班线学来去])|里|[说讲聊谈]了|决定|讨论|[\\s，,。.？?！!]|$))'

const CHINESE_MOMENT =
  '(?:[那这]个|上一?次|最近一次|刚[才刚]|[昨前今]天|上周|(?:周|星期)[一二三四五六日天]|\\d{1,2}[月号日])'
const ENGLISH_MOMENT =
  "(?:the|that|this|last|our|my|(?:yesterday|today|monday|tuesday|wednesday|thursday|friday)(?:['’]?s)?)"
export const ENGLISH_MEETING =
  '(?:meeting|call|sync|stand-?up|interview|1:1|one-on-one|session|conversation|discussion|chat with)'

/** "The last pricing call", but not "remind me that I should call Ann". */
const FEW_WORDS =
  "(?:(?!(?:i|we|you|he|she|they|me|to|and|or|an?|should|will|can|must|have|need)\\b)[\\w'’-]{1,20}\\s){0,3}"

const PARTICULAR = new RegExp(
  [
    `${CHINESE_MOMENT}[^。.!?\\n]{0,12}(?:${CHINESE_MEETING}|讨论|电话|面试|沟通|评审|访谈|call)`,
    '会上(?![涨升班线学来去])|会里|[那这]场|纪要里',
    `\\b${ENGLISH_MOMENT}\\s${FEW_WORDS}${ENGLISH_MEETING}\\b`,
    '\\b(?:in the meeting|on the call|we (?:just )?(?:talked|discussed|decided|agreed)|just now)\\b',
    // Not "I just had lunch".
    `\\bjust (?:finished|had)\\b(?=\\W{0,5}$|[^.!?\\n]{0,20}\\b${ENGLISH_MEETING}\\b)`,
  ].join('|'),
  'i',
)

/** What is done about a meeting that lies ahead. */
const AHEAD = [
  `\\b(?:(?:prepare|late|agenda|invit\\w{1,6}|room) (?:for|to)|record(?:ing)?|cancel|move|reschedule|postpone|join)\\s(?:the|this|that|my|our)\\s(?:[\\w'’-]{1,20}\\s)?${ENGLISH_MEETING}\\b`,
  '(?:准备(?:一下)?|取消|推迟|开始录)[这那]|会议?(?:取消|推迟|改到)',
].join('|')

/** "Which meetings did I have?" asks for a list, and what lies ahead is recorded nowhere. */
const OTHERS = new RegExp(
  `${AHEAD}|(?:哪些|哪几[个场]|[几多]少?[个场]|什么|有)${CHINESE_MEETING}|[明后]天|下周|下个?月|待会|\\b(?:tomorrow|upcoming|next\\s(?:week|month|\\w+day|meeting|call))\\b`,
  'i',
)

export function speaksOfMeeting(message: string): boolean {
  return PARTICULAR.test(message) && !OTHERS.test(message)
}

const LATEST = new RegExp(
  `(?:上一?次|最近一次|刚[才刚]).{0,6}${CHINESE_MEETING}|\\b(?:last|latest|most recent)\\s${FEW_WORDS}${ENGLISH_MEETING}\\b`,
  'i',
)

export function asksForLatest(message: string): boolean {
  return LATEST.test(message)
}

export function saysJustNow(message: string): boolean {
  return /刚[才刚]|\bjust (?:now|finished|had|talked)\b/i.test(message)
}
