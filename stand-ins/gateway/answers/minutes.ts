/*
 * Writes the minutes of a meeting from the text of a prompt. The transcript is cut out and read
 * into sentences sorted by kind; the minutes then come from a prepared sample if there is one, and
 * otherwise from those sentences. In both cases the tasks get a kind, and companies and names are
 * added from the speech. Title, recap and topic points share the same sorted meeting, and
 * sentences are matched by object identity, so copies of them would no longer be recognised.
 */
import { dateText, dayIn } from './dates.ts'
import { weight } from './kinds.ts'
import { type Meeting, readMeeting } from './meeting.ts'
import { companiesIn, namesIn } from './names.ts'
import { fromSample, sampleMinutes } from './samples.ts'
import { isChinese, type Sentence } from './speech.ts'
import type { Topic } from './topics.ts'
import { anchor, heading, lower, promise, statement, task, upper, voice, written } from './wording.ts'

/**
 * The first row that fits wins: "Write to Ana about the call" is an email, not an appointment.
 */
const KINDS: [RegExp, string][] = [
  [/\b(?:share|introduce)\b|分享/i, 'share'],
  [/\b(?:send|write|mail)\b|发给|写/i, 'draft_email'],
  [/\b(?:talk|meet|call|interview)\b|谈|约/i, 'schedule'],
]
const LASTING = [/\b(?:runs|sells|works for|she's the|he's the)\b/, /以前做|是.{0,6}(?:经理|总监|负责人)/]
/**
 * Upper limits. `details` counts for each topic and `tasksOfOne` for each person, while `facts`
 * limits both the companies and the sentences to remember.
 */
const MOST = { details: 3, tasksOfOne: 2, open: 4, facts: 3, terms: 25 }

/** The minutes of a meeting, in the form that the instructions ask for and in the language that was spoken. */
export function writeMinutes(instructions: string, given: string) {
  // The label must be in the text. The last one counts, so an earlier mention of it doesn't start
  // the transcript too soon.
  const transcript = given.slice(given.lastIndexOf('TRANSCRIPT:\n') + 'TRANSCRIPT:\n'.length)
  const meeting = readMeeting(transcript)
  const { speech, chinese } = meeting
  if (!speech.length) return {}
  const user = userIn(instructions, meeting)
  const sample = sampleMinutes(speech, voice(user, chinese))
  // Both branches have to return `tasks`. It is taken out here because the result has these texts
  // only as action items.
  const { tasks, ...minutes } = sample
    ? fromSample(sample, instructions, chinese)
    : fromSpeech(meeting, instructions, user)
  const noted = [...given.matchAll(/^(?:- \[ \]|todo:?) +(.+)$/gim)].map((found) => found[1]!)
  return {
    ...minutes,
    action_items: [...noted, ...tasks].map((title) => ({ title, kind: kindOf(title) })),
    entities: companiesIn(speech)
      .slice(0, MOST.facts)
      .map((name) => ({ name, kind: 'company' })),
    vocabulary: namesIn(speech)
      .slice(0, MOST.terms)
      .map((term) => ({ term, seen: term })),
  }
}

/**
 * Splits the promises by speaker: those of the user become tasks, and those of everybody else
 * become things to wait for.
 */
function fromSpeech(meeting: Meeting, instructions: string, user: string) {
  const { speech, open, decisions, promises } = meeting
  // Whoever speaks in a voice note is the user.
  const isNote = /MEETING TYPE: .*(?:voice note|memo)/i.test(instructions)
  // In a voice note each promise is the user's own, so nothing is left to wait for.
  const isOwn = ({ who }: Sentence) => isNote || who === user
  // The actions of the handoff refer to these promises by the same text that the tasks have.
  const own = promises.filter(isOwn)
  return {
    title: titleOf(meeting),
    summary: summaryOf(meeting, instructions.includes('GROUP MEETING (')),
    tasks: own.map(task),
    waiting_on: promises.filter((one) => !isOwn(one)).map((one) => promise(one) + anchor(one)),
    follow_ups: open.slice(0, MOST.open).map(statement),
    remember: speech
      .filter((one) => LASTING.some((words) => words.test(one.text)))
      .slice(0, MOST.facts)
      .map(statement),
    handoff: {
      ...(own[0] && { next: task(own[0]) }),
      decisions: decisions.map((one) => written(one.text)),
      actions: own.map((one) => ({ ref: task(one), owner: user, due: dueOf(one), needed: '' })),
    },
  }
}

// The instructions name the user after this label; without a name the transcript calls the user "You".
function userIn(instructions: string, { people }: Meeting): string {
  // Only the 200 characters after each label count. What stands before the first label is dropped
  // below, and among several names the one who spoke first wins.
  const labelled = instructions.split('THE USER').map((after) => after.slice(0, 200))
  return people.find((name) => labelled.slice(1).some((text) => text.includes(name))) ?? 'You'
}

/**
 * Empty parts are filtered out before joining, so a title without a company has no colon either.
 */
export function titleOf({ topics, speech, chinese }: Meeting): string {
  const [company] = companiesIn(speech)
  const names = topics.slice(0, 2).map((topic) => topic.name)
  if (chinese) return [company, names.join('、')].filter(Boolean).join('：')
  return upper([company, names.map(lower).join(' and ')].filter(Boolean).join(': '))
}

function summaryOf(meeting: Meeting, byPerson: boolean): string {
  const { topics, decisions, open, people, chinese } = meeting
  const bullets = (list: Sentence[]) => list.map((one) => `- ${statement(one)}`).join('\n')
  const sections = [
    recapOf(meeting),
    heading('Key Discussion Points', chinese),
    topics.map((topic) => pointOf(topic, meeting)).join('\n'),
  ]
  // The headings from here on are optional, while the recap and the discussion points are part of
  // every summary.
  if (byPerson)
    sections.push(heading('By person', chinese), people.map((name) => personOf(name, meeting)).join('\n'))
  if (decisions.length) sections.push(heading('Decisions', chinese), bullets(decisions))
  if (open.length) sections.push(heading('Open Questions', chinese), bullets(open.slice(0, MOST.open)))
  return sections.join('\n\n')
}

/** The meeting in a few sentences. */
export function recapOf({ speech, topics, decisions, promises, chinese }: Meeting): string {
  // Duplicates are removed after the names are turned into voices, so two names with the same
  // voice count as one speaker.
  const voices = [...new Set(speech.map((one) => voice(one.who, chinese)))]
  const names = topics.map((topic) => topic.name)
  const agreed = decisions.slice(0, 2).map((one) => written(one.text))
  const next = promises.slice(0, 1).map(nextStep)
  if (chinese) {
    const talked = voices.length > 1 ? `${voices.join('、')}讨论了` : '内容是'
    return [talked + names.join('、'), ...agreed, ...next, ''].join('。')
  }
  const list = new Intl.ListFormat('en')
  const talked = voices.length > 1 ? `${upper(list.format(voices))} talked about` : 'This is about'
  const about = list.format(names.map((name) => `the ${lower(name)}`))
  return `${[`${talked} ${about}`, ...agreed, ...next].join('. ')}.`
}

/**
 * Goes by the language of the task, which can differ from that of the meeting.
 */
function nextStep(one: Sentence): string {
  const what = task(one)
  return isChinese(what) ? `下一步，${promise(one)}` : `Next, ${voice(one.who)} will ${lower(what)}`
}

/**
 * The main line of a topic is its first decision, else its first promise, else its heaviest
 * sentence. A topic without sentences gets an empty line.
 */
function pointOf({ name, speech }: Topic, { decisions, promises, open, chinese }: Meeting): string {
  // Sorts a copy, since sorting in place would lose the spoken order that the details need below.
  const heaviest = [...speech].sort((a, b) => weight(b) - weight(a))
  const decided = speech.find((one) => decisions.includes(one))
  const promised = speech.find((one) => promises.includes(one))
  const landed = decided ?? promised ?? heaviest[0]
  const told = new Set([...decisions, ...promises, ...open, landed])
  // A sentence without numbers weighs at most 1 and is left out; with one number it weighs 3, or
  // 1.5 if it is about the speaker. What is told elsewhere in the summary isn't repeated. The
  // details are chosen by weight but shown in spoken order.
  const details = heaviest.filter((one) => weight(one) > 1 && !told.has(one)).slice(0, MOST.details)
  const line = landed && (landed === promised ? promise(landed) + anchor(landed) : statement(landed))
  return [
    `- **${name}**${chinese ? '：' : ': '}${line ?? ''}`,
    ...speech.filter((one) => details.includes(one)).map((one) => `  - ${statement(one)}`),
  ].join('\n')
}

function personOf(name: string, { speech, promises }: Meeting): string {
  const tasks = promises.filter((one) => one.who === name).map((one) => task(one) + anchor(one))
  const said = speech.filter((one) => one.who === name).sort((a, b) => weight(b) - weight(a))
  // Promises come first. Somebody who promised nothing is represented by their heaviest sentence.
  const items = tasks.length
    ? tasks.slice(0, MOST.tasksOfOne)
    : said.slice(0, 1).map((one) => written(one.text) + anchor(one))
  return [`- **${name}**`, ...items.map((item) => `  - ${item}`)].join('\n')
}

function kindOf(title: string): string {
  return KINDS.find(([words]) => words.test(title))?.[1] ?? 'open'
}

function dueOf({ text }: Sentence): string {
  const day = dayIn(text)
  return day ? dateText(day) : ''
}
