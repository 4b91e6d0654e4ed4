/*
 * Turns the text of a meeting into the fields of a summary, such as title, tasks and decisions.
 * writeSummary reads the transcript once and then takes one of two paths: a written sample if the
 * sentences belong to a known conversation, or else fromSpeech, which builds each part from the
 * decisions, promises, open questions and topics that were found. Both paths return the same
 * fields, so the steps after them need not know which was taken. Sentences are compared as objects
 * throughout, so all the lists must hold the same ones, not copies.
 */
import { textIn } from '../../../src/shared/interface-language.ts'
import { dateText, dayIn } from './dates.ts'
import { isTelling, weight } from './kinds.ts'
import { type Meeting, readMeeting } from './meeting.ts'
import { companiesIn, namesIn } from './names.ts'
import { fromSample, sampleSummary } from './samples.ts'
import { isChinese, readShown, type Sentence } from './speech.ts'
import type { Topic } from './topics.ts'
import { anchor, heading, lower, promise, statement, task, upper, voice, written } from './wording.ts'

/**
 * The first match wins, so the order counts: "Write to Lena about the call" becomes draft_email,
 * not schedule. A title without a match is 'open'.
 */
const KINDS: [RegExp, string][] = [
  [/\b(?:share|introduce)\b|分享/i, 'share'],
  [/\b(?:send|write|mail)\b|发给|写/i, 'draft_email'],
  [/\b(?:talk|meet|call|interview)\b|谈|约/i, 'schedule'],
]
/**
 * What is still true after the meeting. The first pattern refuses pronouns, which mean nothing
 * outside the conversation: "Lena works for a bank" is kept, "She works for a bank" isn't.
 */
const LASTING = [
  /(?!(?:It|He|She|This|That) )\b\p{Lu}\p{L}+ (?:runs|sells|works for) /u,
  /\b(?:he|she)'s (?:the|our|their) (?:\w+ )?(?:manager|director|head|boss|owner)\b/,
  /以前做|是.{0,6}(?:经理|总监|负责人)/,
]
/**
 * `details` counts facts only. A decision or promise comes on top, so a topic can have four lines.
 * `facts` limits both the companies and the sentences to remember.
 */
const MOST = { details: 3, tasksOfOne: 2, open: 4, facts: 3, terms: 25 }

/** Writes the summary of a meeting, in the form that the instructions ask for and in the language that was spoken. */
export function writeSummary(instructions: string, given: string) {
  const transcript = given.slice(given.lastIndexOf('TRANSCRIPT:\n') + 'TRANSCRIPT:\n'.length)
  const meeting = readMeeting(transcript)
  const { speech } = meeting
  if (!speech.length) return {}
  const user = userIn(instructions)
  const sample = sampleSummary(speech, user, readShown(given))
  // `tasks` is taken out of the rest because it is returned as action_items, after the notes and
  // with a kind for each.
  const { tasks, ...rest } = sample
    ? fromSample(sample, instructions)
    : fromSpeech(meeting, instructions, user)
  const noted = [...given.matchAll(/^(?:- \[ \]|todo:?) +(.+)$/gim)].map((found) => `${found[1]} [@notes]`)
  return {
    ...rest,
    action_items: [...noted, ...tasks].map((title) => ({ title, kind: kindOf(title) })),
    entities: companiesIn(speech)
      .slice(0, MOST.facts)
      .map((name) => ({ name, kind: 'company' })),
    vocabulary: namesIn(speech)
      .slice(0, MOST.terms)
      .map((term) => ({ term, seen: term })),
  }
}

function fromSpeech(meeting: Meeting, instructions: string, user: string) {
  const { speech, open, decisions, promises } = meeting
  // In a voice note, only the user speaks.
  const isNote = /MEETING TYPE: .*(?:voice note|memo)/i.test(instructions)
  // In a voice note the speaker's name isn't looked at, so each promise is a task and waiting_on
  // stays empty.
  const isOwn = ({ who }: Sentence) => isNote || who === user
  const own = promises.filter(isOwn)
  return {
    title: titleOf(meeting, user),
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

// The user's name in the transcript. If the instructions don't tell it, this is "You".
function userIn(instructions: string): string {
  return /THE USER: .*?headed "([^"]+)"/.exec(instructions)?.[1] ?? 'You'
}

/** A title for the meeting; empty if its topics are not clear. */
export function titleOf({ topics, speech, people, language }: Meeting, user = 'You'): string {
  // Finds nothing when called through fromSpeech, since writeSummary has already looked for a
  // sample. It matters when a title is asked for on its own.
  const sample = sampleSummary(speech, user)
  if (sample) return sample.title
  const [company] = companiesIn(speech)
  const names = topics.slice(0, 2).map((topic) => topic.name)
  const others = people.filter((name) => name !== user)
  // The other people only make the title if there is neither a company nor a topic.
  if (!company && !names.length && others.length)
    return textIn(language, { en: `Talk with ${listed(others)}`, zh: `与${others.join('、')}的谈话` })
  return textIn(language, {
    en: upper([company, names.map(lower).join(' and ')].filter(Boolean).join(': ')),
    zh: [company, names.join('、')].filter(Boolean).join('：'),
  })
}

function summaryOf(meeting: Meeting, byPerson: boolean): string {
  const { speech, topics, decisions, open, people, language } = meeting
  const bullets = (list: Sentence[]) => list.map((one) => `- ${statement(one)}`)
  // A topic without a usable line gives no point. If none gives any, the section falls back to the
  // facts of the whole meeting.
  const points = topics.flatMap((topic) => pointOf(topic, meeting))
  const sections: [name: string, lines: string[]][] = [
    ['Key Discussion Points', points.length ? points : bullets(factsIn(speech, meeting))],
    ['By person', byPerson ? people.flatMap((name) => personOf(name, meeting)) : []],
    ['Decisions', bullets(decisions)],
    ['Open Questions', bullets(open.slice(0, MOST.open))],
  ]
  // Hides the imported function `written` in here.
  const written = sections
    .filter(([, lines]) => lines.length)
    .map(([name, lines]) => `${heading(name, language)}\n\n${lines.join('\n')}`)
  return [recapOf(meeting), ...written].join('\n\n')
}

/** The meeting in a few sentences. */
export function recapOf(meeting: Meeting): string {
  const { decisions, promises, language } = meeting
  // At most four parts. The full stops are added when they are joined, so a part that kept its own
  // would end in two.
  const sentences = [
    aboutWhat(meeting),
    ...decisions.slice(0, 2).map((one) => written(one.text)),
    ...promises.slice(0, 1).map(nextStep),
  ]
  return textIn(language, { en: `${sentences.join('. ')}.`, zh: `${sentences.join('。')}。` })
}

function aboutWhat({ speech, topics, language }: Meeting): string {
  const voices = [...new Set(speech.map((one) => voice(one.who, language)))]
  // Needs at least one sentence, which writeSummary ensures by returning early for an empty
  // transcript. One voice without topics has nothing to list, so its first telling sentence stands
  // for the whole.
  if (voices.length < 2 && !topics.length) return written((speech.find(isTelling) ?? speech[0]!).text)
  return textIn(language, { en: inEnglish, zh: inChinese })(voices, topics)
}

function inEnglish(voices: string[], topics: Meeting['topics']): string {
  const about = topics.length ? ` about ${listed(topics.map((topic) => topic.phrase))}` : ''
  // " with each other" is only reached with several voices, as aboutWhat handles a single one
  // without topics.
  return (voices.length < 2 ? 'This is' : `${upper(listed(voices))} talked`) + (about || ' with each other')
}

function inChinese(voices: string[], topics: Meeting['topics']): string {
  const names = topics.map((topic) => topic.name).join('、')
  if (voices.length < 2) return `内容是${names}`
  return voices.join('、') + (names ? `讨论了${names}` : '进行了交谈')
}

function listed(names: string[]): string {
  return new Intl.ListFormat('en-GB').format(names)
}

function nextStep(one: Sentence): string {
  const what = task(one)
  return isChinese(what) ? `下一步，${promise(one)}` : `Next, ${voice(one.who)} will ${lower(what)}`
}

/** The lines about a topic; none if nothing was said about it that belongs in a summary. */
function pointOf({ name, speech }: Topic, meeting: Meeting): string[] {
  const { decisions, promises, language } = meeting
  // Only the first decision leads the topic; further ones appear under Decisions alone, since
  // factsIn leaves them out.
  const decided = speech.find((one) => decisions.includes(one))
  const promised = speech.find((one) => promises.includes(one))
  const lines = factsIn(speech, meeting).map(statement)
  if (decided) lines.unshift(statement(decided))
  else if (promised) lines.unshift(promise(promised) + anchor(promised))
  const [landed, ...details] = lines
  if (!landed) return []
  return [
    `- **${name}**${textIn(language, { en: ': ', zh: '：' })}${landed}`,
    ...details.map((line) => `  - ${line}`),
  ]
}

/** The sentences with the most facts, in their order, without those that are in other parts of the summary. */
function factsIn(speech: Sentence[], { decisions, promises, open }: Meeting): Sentence[] {
  const told = new Set([...decisions, ...promises, ...open])
  const facts = speech.filter((one) => isTelling(one) && !told.has(one))
  // toSorted leaves `facts` in spoken order, which the next line relies on. With weights 1, 4, 2,
  // 3 the result is 4, 2, 3. Of equal weights, the earlier sentence is kept.
  const heaviest = facts.toSorted((a, b) => weight(b) - weight(a)).slice(0, MOST.details)
  return facts.filter((one) => heaviest.includes(one))
}

/** The lines about a person; none if they promised nothing. */
function personOf(name: string, { promises }: Meeting): string[] {
  const tasks = promises.filter((one) => one.who === name).slice(0, MOST.tasksOfOne)
  return tasks.length ? [`- **${name}**`, ...tasks.map((one) => `  - ${task(one)}${anchor(one)}`)] : []
}

function kindOf(title: string): string {
  return KINDS.find(([words]) => words.test(title))?.[1] ?? 'open'
}

function dueOf({ text }: Sentence): string {
  const day = dayIn(text)
  return day ? dateText(day) : ''
}
