import { fileMemory } from '../answers/memories.ts'
import { upper } from '../answers/wording.ts'
import { answerFromMinutes, answerFromTexts } from './minutes.ts'
import { slots, specOf } from './moments.ts'
import type { Talk, ToolCall } from './talk.ts'

// What the assistant does about a message: it calls tools, reads what they bring, and answers. No rule understands a
// sentence; each knows the words by which people ask for one thing.

/** What is said to the user, or what is called before anything is said. */
export type Move = string | ToolCall[]

interface Rule {
  asks: RegExp
  move: (talk: Talk, found: RegExpExecArray) => Move
}

const call = (name: string, args: Record<string, unknown> = {}): ToolCall[] => [{ name, args }]
const resultOf = ({ calls }: Talk, name: string) => calls.findLast((one) => one.name === name)?.result

const TIME_WORDS =
  /\b(?:(?:to|by|on|at|in|every|next|this)\s+)?(?:today|tomorrow|tonight|(?:mon|tues|wednes|thurs|fri|satur|sun)day|day|weekday|morning|evening|afternoon|noon|\d+ (?:minutes?|hours?)|\d{1,2}(?::\d\d)?\s*(?:[ap]m)?)\b|(?:每天|每个?工作日|今天|明天|后天|明早|今晚|下?个?周[一二三四五六日天]|早上|上午|中午|下午|晚上|\d{1,2}[点:：](?:\d{2}分?|半)?|(?:\d+|半|一)个?(?:分钟|小时)[后之]后?)/gi

/** What a reminder is about, without when it comes. */
function matterOf(words: string): string {
  const matter = words
    .replace(/^.*?(?:remind me|提醒我)/i, '')
    .replace(TIME_WORDS, '')
    .replace(/\s+/g, ' ')
    .replace(/^[\s,，。]*(?:(?:to|that|about|of)\s+)?/i, '')
    .replace(/[\s,，.。!！]+$/, '')
  return upper(matter)
}

/** An answer to one of these goes on with the reminder. */
const WHAT = /^(?:What should I remind you of\?|要我提醒你什么？)/
const WHEN = /^(?:When should I remind you\?|什么时候提醒你？)/

export function isAboutReminder({ question, before }: Talk): boolean {
  const reply = before.at(-1)?.text ?? ''
  if (/remind me|提醒我|设个提醒|set me a reminder/i.test(question)) return true
  return WHAT.test(reply) || (WHEN.test(reply) && specOf(question) !== null)
}

export function remind(talk: Talk): Move {
  const { question, before, chinese } = talk
  const made = resultOf(talk, 'schedule_task')
  if (made) return forUser(made)
  const isTimeOnly = WHEN.test(before.at(-1)?.text ?? '')
  const matter = matterOf(isTimeOnly ? before.findLast(({ role }) => role === 'user')!.text : question)
  if (!matter || /设个|^Set me/.test(matter)) {
    return chinese ? '要我提醒你什么？' : 'What should I remind you of?'
  }
  const spec = specOf(question)
  if (spec) {
    const instruction = chinese ? `提醒我：${matter}` : `Remind me: ${matter}`
    return call('schedule_task', { title: matter, instruction, spec })
  }
  const ask = chinese ? '什么时候提醒你？' : 'When should I remind you?'
  return [ask, '', ...slots(chinese).map((slot) => `>>> ${slot}`)].join('\n')
}

/** What a tool told the model, without what is for the model alone. */
const forUser = (result: string) => result.replace(/\s*\(?\bid: [\w-]+\)?/g, '')

/** A tool whose answer can be passed on as it is: the stand-in has no better words. */
const simply =
  (name: string, args: (found: RegExpExecArray, talk: Talk) => Record<string, unknown>) =>
  (talk: Talk, found: RegExpExecArray): Move => {
    const result = resultOf(talk, name)
    return result === undefined ? call(name, args(found, talk)) : forUser(result)
  }

const REFERENCE = /MEETING REFERENCE — RESOLVED: [\s\S]*?; id ([^\s)]+)/
const CANDIDATE = /^\[\d\] "(.*)" \(([^,)]+(?:, \d\d:\d\d)?)/gm

function aboutMeeting(talk: Talk): Move {
  if (talk.context.includes('MEETING REFERENCE — AMBIGUOUS')) {
    const buttons = [...talk.context.matchAll(CANDIDATE)].map(([, title, when]) => `>>> ${title} — ${when}`)
    return [talk.chinese ? '你指的是哪个会？' : 'Which meeting do you mean?', '', ...buttons].join('\n')
  }
  const minutes = resultOf(talk, 'read_meeting')
  if (minutes) {
    const title = /^# (.*)$/m.exec(minutes)?.[1] ?? ''
    const answer = answerFromMinutes(talk.question, minutes)
    if (talk.chinese) return answer ? `在「${title}」里：\n\n${answer}` : `「${title}」的纪要里没有提到。`
    return answer ? `From “${title}”:\n\n${answer}` : `The notes of “${title}” say nothing about that.`
  }
  const named = REFERENCE.exec(talk.context)?.[1]
  if (named) return call('read_meeting', { id: named })
  const list = resultOf(talk, 'list_recent_meetings')
  if (list === undefined) return call('list_recent_meetings', { limit: 20 })
  const id = meetingFor(talk.question, list)
  return id ? call('read_meeting', { id }) : list
}

/** The meeting whose title shares most words with the question; the newest when none does. */
function meetingFor(question: string, list: string): string | undefined {
  const asked = question.toLowerCase()
  const meetings = [...list.matchAll(/^- (.*) — .* \(id: (.*)\)$/gm)].map(([, title = '', id]) => {
    const words = title.toLowerCase().match(/\p{Script=Han}{2}|[\p{L}\d]{4,}/gu) ?? []
    return { id, shared: words.filter((word) => asked.includes(word)).length }
  })
  return meetings.toSorted((one, other) => other.shared - one.shared)[0]?.id
}

/** Looks in all that is known, memories and pages at once. */
function lookUp(talk: Talk): Move {
  const { question, calls, chinese } = talk
  if (calls.length === 0) {
    return [
      ...call('search_memory', { query: subjectOf(question) }),
      ...call('search_wiki', { query: question }),
    ]
  }
  const known = [talk.documents, ...calls.map(({ result }) => result), talk.context]
  const answer = answerFromTexts(question, known.map(withoutMarks))
  if (answer) return answer
  return chinese ? '你的笔记和会议里没找到这个。' : 'I found nothing about that in your notes and meetings.'
}

/** "Who is Lena Hoffmann?" is about Lena Hoffmann. */
function subjectOf(question: string): string {
  return /\bwho(?:'s| is| was) (.+?)\??$|^(.+?)是谁/i.exec(question)?.slice(1).find(Boolean) ?? question
}

const withoutMarks = (text: string) =>
  text.replace(/^- \S+ \[[^\]]*\]: /gm, '').replace(/^(?:AUTO-RETRIEVED|#|\(Newest).*$/gm, '')

function calendarToday(talk: Talk): Move {
  const { context, chinese } = talk
  const head = chinese ? '接下来的日程：' : 'Coming up:'
  const [, events = ''] = /LIVE CALENDAR — .*\n((?:- .*\n?)*)/.exec(context) ?? []
  if (events) return `${head}\n\n${events.trim()}`
  const read = resultOf(talk, 'call_skill')
  if (read === undefined) {
    return call('call_skill', {
      skill_id: 'apple-calendar',
      tool_name: 'list_upcoming',
      arguments: { days: 1 },
    })
  }
  const found = [...read.matchAll(/"summary":"(.*?)","start_date":"(.*?)"/g)].map(
    ([, summary, start]) => `- ${new Date(start!).toTimeString().slice(0, 5)} ${summary}`,
  )
  if (found.length > 0) return [head, '', ...found].join('\n')
  return chinese ? '日历上没有安排。' : 'I found nothing on your calendar.'
}

function saveToKnowledge(talk: Talk, found: RegExpExecArray): Move {
  const saved = resultOf(talk, 'add_file_to_knowledge') ?? resultOf(talk, 'save_to_knowledge')
  if (saved) return saved
  const given = /[:：]\s*([\s\S]+)$/.exec(talk.question)?.[1]
  if (!given && talk.documents.includes('[Attached document')) return call('add_file_to_knowledge')
  if (talk.hasPicture || (!given && talk.seesPicture))
    return call('save_to_knowledge', {
      content: given ?? 'A screenshot from the chat.',
      source: 'screenshot shared in chat',
      with_image: true,
    })
  const content = given ?? talk.before.findLast(({ role }) => role === 'assistant')?.text
  if (!content) return talk.chinese ? '要存什么内容？' : 'What should I save?'
  return call('save_to_knowledge', { content, title: given ? undefined : found[0] })
}

function changeSummary(talk: Talk, found: RegExpExecArray): Move {
  const text = found.slice(1).find(Boolean) ?? ''
  const changed = resultOf(talk, 'update_meeting')
  if (changed) return changed
  const list = resultOf(talk, 'list_recent_meetings')
  if (list === undefined) return call('list_recent_meetings', { limit: 20 })
  const id = REFERENCE.exec(talk.context)?.[1] ?? meetingFor(talk.question, list)
  return id ? call('update_meeting', { id, part: 'summary', text }) : list
}

function followUp(talk: Talk): Move {
  const todos = resultOf(talk, 'list_todos')
  if (todos === undefined) return [...call('list_todos'), ...call('list_scheduled_tasks')]
  const tasks = resultOf(talk, 'list_scheduled_tasks') ?? ''
  return forUser(`${talk.chinese ? '还没完成的：' : 'Still open:'}\n\n${todos}\n${tasks}`.trim())
}

/** The first whose words are found answers. */
export const RULES: Rule[] = [
  { asks: /^Scheduled task "/, move: followUp },
  {
    asks: /\b(?:save|write|file|ingest|add (?:this|the|it)\b.*\b(?:in)?to)\b.*\b(?:knowledge|page)\b|[存加][进入到].*知识|写一?页/i,
    move: saveToKnowledge,
  },
  {
    asks: /\b(?:add|put)\b(?: a| an)? ?(?:to-?do|sticky note)?:? (.+?)(?: (?:to|on) my (?:to-?dos?|list|pad))?[.!]?$|(?:加|记|添加)(?:一?[个条])?(?:待办|便签)[:：，, ]*(.+)/i,
    move: simply('add_todo', ([, english, chinese]) => ({ text: upper(english ?? chinese!) })),
  },
  {
    asks: /\b(?:tick off|i(?:'ve| have)? (?:done|finished)|mark) (.+?)(?: as done)?[.!]?$|(.+)(?:做完了|完成了)/i,
    move: simply('complete_todo', ([, english, chinese]) => ({ todo: english ?? chinese })),
  },
  {
    asks: /^(?:please )?remember(?: that)? (.+)|^(?:请)?记住[:：，, ]?(.+)/i,
    move: simply('save_memory', ([, english, chinese]) => fileMemory(upper(english ?? chinese!))),
  },
  {
    asks: /\b(?:start|begin) (?:a |the )?record|开始录|录一下/i,
    move: simply('call_skill', () => ({ skill_id: 'note-taker', tool_name: 'start_session', arguments: {} })),
  },
  {
    asks: /\b(?:change|replace|rewrite|correct) the summary\b.*?(?: to:|:| to )\s*([\s\S]+)|(?:纪要|摘要)改[成为][:：]?([\s\S]+)/i,
    move: changeSummary,
  },
  { asks: /\b(?:calendar|schedule|agenda)\b|日历|日程/i, move: calendarToday },
  { asks: /follow up on|my to-?dos|要跟进|待办有/i, move: followUp },
  {
    asks: /\bweather\b.*?\bin ([\p{L} ]+)|(\p{Script=Han}{2,4}?)(?:的|今天|明天|这周)?天气/iu,
    move: simply('get_weather', ([, english, chinese]) => ({ place: (english ?? chinese)!.trim() })),
  },
  { asks: /农历|lunar/i, move: simply('lunar_calendar', () => ({ action: 'convert' })) },
  {
    asks: /^(?:hi|hello|hey|good (?:morning|afternoon|evening)|thanks?(?: you)?|你好|早上好|谢谢)[\s!！。.]*$/i,
    move: ({ chinese }) => (chinese ? '你好！有什么可以帮你的？' : 'Hello! What can I do for you?'),
  },
  {
    asks: /\b(?:meeting|call|decided?|agreed?|action items?|summar\w+|promised?)\b|会议|会上|[的次]会|决定|行动项|纪要|承诺|总结/i,
    move: aboutMeeting,
  },
  { asks: /^/, move: lookUp },
]
