import { fileMemory } from '../answers/memories.ts'
import { upper } from '../answers/wording.ts'
import { answerFromMinutes, answerFromTexts } from './minutes.ts'
import { call, forUser, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

// What the assistant does about a message: it calls tools, reads what they bring, and answers. No rule understands a
// sentence; each knows the words by which people ask for one thing.

interface Rule {
  asks: RegExp[]
  /** `what` is the part of the question in brackets. */
  move: (talk: Talk, what: string) => Move
}

/** A tool whose answer can be passed on as it is: the stand-in has no better words. */
const simply =
  (name: string, args: (what: string) => Record<string, unknown>) =>
  (talk: Talk, what: string): Move => {
    const result = resultOf(talk, name)
    return result === undefined ? call(name, args(what)) : forUser(result)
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

function saveToKnowledge(talk: Talk): Move {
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
  return call('save_to_knowledge', { content })
}

function changeSummary(talk: Talk, text: string): Move {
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

/** English and Chinese words for it. The first rule whose words are found answers. */
const RULES: Rule[] = [
  { asks: [/^Scheduled task "/], move: followUp },
  {
    asks: [
      /\b(?:save|write|file|ingest|add (?:this|the|it)\b.*\b(?:in)?to)\b.*\b(?:knowledge|page)\b/i,
      /[存加][进入到].*知识|写一?页/,
    ],
    move: saveToKnowledge,
  },
  {
    asks: [
      /\b(?:add|put)\b(?: a| an)? ?(?:to-?do|sticky note)?:? (.+?)(?: (?:to|on) my (?:to-?dos?|list|pad))?[.!]?$/i,
      /(?:加|记|添加)(?:一?[个条])?(?:待办|便签)[:：，, ]*(.+)/,
    ],
    move: simply('add_todo', (what) => ({ text: upper(what) })),
  },
  {
    asks: [
      /\b(?:tick off|i(?:'ve| have)? (?:done|finished)|mark) (.+?)(?: as done)?[.!]?$/i,
      /(.+)(?:做完了|完成了)/,
    ],
    move: simply('complete_todo', (todo) => ({ todo })),
  },
  {
    asks: [/^(?:please )?remember(?: that)? (.+)/i, /^(?:请)?记住[:：，, ]?(.+)/],
    move: simply('save_memory', (fact) => fileMemory(upper(fact))),
  },
  {
    asks: [/\b(?:start|begin) (?:a |the )?record/i, /开始录|录一下/],
    move: simply('call_skill', () => ({ skill_id: 'note-taker', tool_name: 'start_session', arguments: {} })),
  },
  {
    asks: [
      /\b(?:change|replace|rewrite|correct) the summary\b.*?(?: to:|:| to )\s*([\s\S]+)/i,
      /(?:纪要|摘要)改[成为][:：]?([\s\S]+)/,
    ],
    move: changeSummary,
  },
  { asks: [/\b(?:calendar|schedule|agenda)\b/i, /日历|日程/], move: calendarToday },
  { asks: [/follow up on|my to-?dos/i, /要跟进|待办有/], move: followUp },
  {
    asks: [/\bweather\b.*?\bin ([\p{L} ]+)/iu, /(\p{Script=Han}{2,4}?)(?:的|今天|明天|这周)?天气/u],
    move: simply('get_weather', (place) => ({ place: place.trim() })),
  },
  { asks: [/lunar/i, /农历/], move: simply('lunar_calendar', () => ({ action: 'convert' })) },
  {
    asks: [
      /^(?:hi|hello|hey|good (?:morning|afternoon|evening)|thanks?(?: you)?)[\s!.]*$/i,
      /^(?:你好|早上好|谢谢)[\s!！。]*$/,
    ],
    move: ({ chinese }) => (chinese ? '你好！有什么可以帮你的？' : 'Hello! What can I do for you?'),
  },
  {
    asks: [
      /\b(?:meeting|call|decided?|agreed?|action items?|summar\w+|promised?)\b/i,
      /会议|会上|[的次]会|决定|行动项|纪要|承诺|总结/,
    ],
    move: aboutMeeting,
  },
]

export function byRule(talk: Talk): Move {
  for (const { asks, move } of RULES) {
    const found = asks.map((words) => words.exec(talk.question)).find((one) => one !== null)
    if (found) return move(talk, found[1] ?? '')
  }
  return lookUp(talk)
}
