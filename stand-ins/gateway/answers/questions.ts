import { isDecision, isQuestion, weight } from './kinds.ts'
import { type Meeting, readMeeting } from './meeting.ts'
import { recapOf } from './minutes.ts'
import { sampleMinutes, withoutAnchor } from './samples.ts'
import { isChinese, type Sentence } from './speech.ts'
import { wordsOf } from './topics.ts'
import { promise, upper, voice, written } from './wording.ts'

// Answers a question about a meeting with what was said, in the language of the meeting.

interface Passage extends Sentence {
  /** What a list of sources names: the time, or the id of an excerpt. */
  source: string
  /** The topic's name counts for every sentence under it. */
  topic: string
  /** A line of minutes, which says better what many sentences say. */
  isWritten?: true
}

interface Answer {
  text: string
  sources: string[]
}

const EXCERPT = /^\[([KMD]\d+): .*\]$/
/** An answer of a few words is quoted with the sentence after it. */
const SHORT = 30
const CHINESE_ASKING = /什么时候|什么|多少|几个|怎么|哪[些个天里]|谁|有没有|我们|[是的有吗呢要]/g
const OTHER_BLOCKS = /\n\n(?=MY NOTES:|EARLIER MEETINGS|KNOWLEDGE BASE|ATTACHED DOCUMENTS)/

/** What a kind of question looks for, beside its own words. */
const LOOKS_FOR: [question: RegExp, answer: RegExp][] = [
  [
    /how much|cost|price|budget|多少钱|价格|报价|预算/i,
    /euros?|pounds|dollars|thousand|budget|[万千百块]|折/i,
  ],
  [
    /\bwhen\b|date|deadline|what day|什么时候|几号|哪天|时间/i,
    /\b\w+day\b|\d+(?:st|th)?\b|tomorrow|月|周[一二三四五]|明天/i,
  ],
  [/how many|how long|多少|几个|多久/i, /\d|\w+ty\b|\w+teen\b|hundred|[二三四五六七八九十]+[个天周月]/i],
  [/\bwho\b|谁/i, /\bI(?:'ll| will)\b|我/],
]

const SUMMARY = /summar|recap|so far|总结|概括/i
const PROMISED = /\bthey commit|promise|other participants|承诺|答应/i
const TASKS = /action items?|to-?dos?|next steps|行动项|待办|下一步/i
const DECIDED = /what .*(?:decide|agree)|decisions|决定了什么|定了什么|结论/i
const OPEN = /\b(?:still|left) open\b|open questions|undecided|待定|没有?定|未定/i

export function answerQuestion(question: string, context: string): Answer {
  const [, transcript = context] = context.split('TRANSCRIPT:\n')
  const [spoken = '', ...others] = transcript.split(OTHER_BLOCKS)
  const meeting = readMeeting(spoken)
  return inGeneral(question, meeting) ?? search(question, meeting, others.flatMap(excerpts))
}

function inGeneral(question: string, meeting: Meeting): Answer | null {
  const list = (sentences: Sentence[], say: (one: Sentence) => string) => ({
    text: sentences.map((one) => `- ${say(one)}`).join('\n') || nothing(meeting),
    sources: sentences.slice(0, 3).map((one) => one.at),
  })
  const { promises, decisions, people } = meeting
  const person = people.find((name) => question.includes(name.split(' ')[0]!))
  if (person && /\b(?:will|do|task)\b|做|负责/i.test(question)) {
    return list(
      promises.filter((one) => one.who === person),
      promise,
    )
  }
  const sample = fromSample(question, meeting)
  if (sample) return sample
  if (SUMMARY.test(question)) return { text: recapOf(meeting), sources: [] }
  if (PROMISED.test(question)) {
    return list(
      promises.filter((one) => !/^(?:you|mic)$/i.test(one.who)),
      promise,
    )
  }
  if (TASKS.test(question)) return list(promises, promise)
  if (DECIDED.test(question)) return list(decisions, (one) => written(one.text))
  return null
}

function fromSample(question: string, { speech, chinese }: Meeting): Answer | null {
  const user = voice('You', chinese)
  const sample = sampleMinutes(speech, user)
  if (!sample) return null
  if (SUMMARY.test(question)) return { text: sample.recap.join(chinese ? '' : ' '), sources: [] }

  const lines = (name: string) => sample.sections.get(name) ?? []
  const own = lines('action_items').map((line) =>
    line.replace(/^- /, `- ${upper(user)}${chinese ? '：' : ': '}`),
  )
  const answers: [RegExp, string[]][] = [
    [PROMISED, lines('waiting_on')],
    [TASKS, [...own, ...lines('waiting_on')]],
    [OPEN, lines('Open Questions')],
    [DECIDED, lines('Decisions')],
  ]
  const asked = answers.find(([asks]) => asks.test(question))?.[1] ?? []
  if (asked.length === 0) return null
  return {
    text: asked.map((line) => `- ${withoutAnchor(line)}`).join('\n'),
    sources: asked.flatMap((line) => /\[@([\d:]+)\]$/.exec(line)?.[1] ?? []).slice(0, 3),
  }
}

function search(question: string, meeting: Meeting, excerpts: Passage[]): Answer {
  const passages: Passage[] = [
    ...excerpts,
    ...writtenPassages(meeting),
    ...meeting.speech.map((one) => {
      const topic = meeting.topics.find(({ speech }) => speech.includes(one))?.name ?? ''
      return { ...one, source: one.at, topic }
    }),
  ]
  const overlap = overlapWith(question, passages)
  const looksFor = LOOKS_FOR.filter(([asks]) => asks.test(question))

  const scores = passages.map((one, index) => {
    if (isQuestion(one)) return 0
    const before = passages[index - 1]
    // What follows the same question in the meeting is its answer.
    const answers = before ? overlap(before.text) * (isQuestion(before) ? 1.2 : 0.4) : 0
    const about = overlap(one.topic) || looksFor.some(([asks]) => asks.test(one.topic)) ? 3 : 0
    const fits = overlap(one.text) + answers + about
    if (!fits) return 0
    const kind = looksFor.filter(([, tells]) => tells.test(one.text)).length * 2
    // What was said later counts more: a meeting may change its mind.
    const later = index / passages.length
    return fits + kind + later + (isDecision(one) ? 2 : 0) + (one.isWritten ? 3 : 0) + weight(one) / 4
  })
  const at = scores.indexOf(Math.max(...scores))
  const best = passages[at]
  if (!best || !scores[at]) return { text: nothing(meeting), sources: [] }
  const next = passages[at + 1]
  const goesOn = !best.isWritten && best.text.length < SHORT && next?.who === best.who
  return {
    text: quote({ ...best, text: goesOn ? `${best.text} ${next.text}` : best.text }),
    sources: [best.source],
  }
}

function writtenPassages({ speech, chinese }: Meeting): Passage[] {
  const { sections = new Map<string, string[]>() } = sampleMinutes(speech, voice('You', chinese)) ?? {}
  const facts = ['Key Discussion Points', 'Decisions', 'Open Questions', 'remember']
  let topic = ''
  return facts.flatMap((name) =>
    (sections.get(name) ?? []).map((line) => {
      const [, head, text = withoutAnchor(line)] =
        /^\*\*(.+)\*\*[:：]? ?(.*)$/.exec(withoutAnchor(line)) ?? []
      if (!line.startsWith(' ')) topic = head ?? ''
      const source = /\[@([\d:]+)\]$/.exec(line)?.[1] ?? ''
      return { who: '', at: '', before: '', text: upper(text), source, topic, isWritten: true }
    }),
  )
}

/** How much a text speaks of what the question speaks of; rare words count more. */
function overlapWith(question: string, passages: Passage[]): (text: string) => number {
  const characters =
    question
      .replace(CHINESE_ASKING, '')
      .match(/\p{Script=Han}/gu)
      ?.join('') ?? ''
  const pairs = [...characters].slice(1).map((character, index) => characters[index]! + character)
  // An English word is compared without its ending.
  const words = wordsOf(question).map((word) =>
    isChinese(word) ? word : word.slice(0, Math.max(4, word.length - 2)),
  )
  const rarity = new Map<string, number>()
  for (const part of new Set([...words, ...pairs])) {
    const count = passages.filter(({ text }) => text.toLowerCase().includes(part)).length
    if (count) rarity.set(part, Math.log(1 + passages.length / count))
  }
  return (text) => {
    const lower = text.toLowerCase()
    return [...rarity].reduce((sum, [part, rare]) => sum + (lower.includes(part) ? rare : 0), 0)
  }
}

function quote({ who, at, text }: Passage): string {
  if (!who) return text
  const chinese = isChinese(text)
  const time = at && (chinese ? `（${at}）` : ` (${at})`)
  return (chinese ? `${voice(who, true)}：「${text}」` : `${upper(voice(who))}: “${text}”`) + time
}

function excerpts(block: string): Passage[] {
  let source = ''
  return block.split('\n').flatMap((text) => {
    source = EXCERPT.exec(text)?.[1] ?? source
    return source && !EXCERPT.test(text) ? [{ who: '', at: '', before: '', text, source, topic: '' }] : []
  })
}

function nothing({ chinese }: Meeting): string {
  return chinese ? '会议里还没有谈到这一点。' : 'That has not come up in this meeting.'
}
