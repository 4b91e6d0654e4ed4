// Reads the sample summaries of the sample conversations. A person wrote them, since no rules write as well. Each line ends with
// words of the conversation, as in "[@We start on]", and is used once they have been said. If there are two quotations, as in
// "[@Gdansk worries me – The pilot covers]", the line is only used until the second is said. {date} stands for the day that was
// named there, and {me} for the user. If there are several titles, the last one is used.

import { existsSync, readFileSync } from 'node:fs'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { languageOfText } from '../../../src/shared/words/language-of-text.ts'
import { type Conversation, listConversations, type Utterance } from '../../conversations.ts'
import { dateText, dayIn } from './dates.ts'
import { isNamed, type Sentence } from './speech.ts'
import { anchor, heading, voice } from './wording.ts'

export interface SampleSummary {
  title: string
  recap: string[]
  /** The lines under each heading. */
  sections: Map<string, string[]>
  language: InterfaceLanguage
}

/** Shorter sentences are too common to recognise a conversation by them. */
const SHORTEST_OWN = 12
const QUOTED = /^(.*) \[@(.*?)(?: – (.*))?\]$/

/**
 * The sample summary of the conversation that these sentences come from, as far as it went; null for any other meeting. Lines can
 * also quote what was `shown` on the screen.
 */
export function sampleSummary(
  speech: Sentence[],
  user: string,
  shown: Sentence[] = [],
): SampleSummary | null {
  const conversation = listConversations().find((one) => speech.some((said) => isFrom(one.utterances, said)))
  const file = new URL(`../../conversations/${conversation?.id}.summary.md`, import.meta.url)
  if (!conversation || !existsSync(file)) return null

  const [opening = '', ...parts] = readFileSync(file, 'utf8').split(/^## (.*)\n/m)
  const language = languageOfText(opening)
  const known = [...speech, ...shown]
  const names = new Map([['{me}', voice(user, language)], ...presentNames(conversation, speech)])
  const lines = saidLines(opening, known, names).map(withoutAnchor)
  const title = lines.findLast((line) => line.startsWith('# '))?.slice(2)
  if (!title) return null
  const sections = new Map<string, string[]>()
  for (let at = 0; at < parts.length; at += 2)
    sections.set(parts[at]!, saidLines(parts[at + 1]!, known, names))
  return { title, recap: lines.filter((line) => !line.startsWith('# ')), sections, language }
}

/**
 * Whether a sentence comes from a conversation. Unfinished sentences don't count, since they may also fit another
 * conversation.
 */
function isFrom(utterances: Utterance[], { text }: Sentence): boolean {
  const isOwn = text.length > SHORTEST_OWN && /[.?!。？！]$/.test(text)
  return isOwn && utterances.some((one) => one.text.includes(text))
}

/** The names that the people of a conversation have in the transcript, since speakers can be renamed. */
function presentNames({ people, utterances }: Conversation, speech: Sentence[]): [string, string][] {
  return people.flatMap(({ name }): [string, string][] => {
    const own = utterances.filter(({ speaker }) => speaker === name)
    const said = speech.find((one) => isFrom(own, one))
    return said && isNamed(said.who) ? [[name, said.who]] : []
  })
}

function saidLines(block: string, speech: Sentence[], names: Map<string, string>): string[] {
  const find = (words: string) => speech.find(({ text }) => text.includes(words))
  const said = block.split('\n').flatMap((line) => {
    const [, text = line, words = '', last] = QUOTED.exec(line) ?? []
    const source = find(words)
    if (!text || !source || (last && find(last))) return []
    // In this case, the recording stopped before the day was named.
    if (text.includes('{date}') && !dayIn(source.text)) return []
    return filled(text, source, names) + (words && anchor(source))
  })
  // The name of a person is left out if nothing stands below it.
  return said.filter((line, index) => !line.endsWith('**') || said[index + 1]?.startsWith(' '))
}

function filled(text: string, source: Sentence, names: Map<string, string>): string {
  const day = dayIn(source.text)
  return text
    .replaceAll('{date}', day ? dateText(day) : '')
    .replace(new RegExp([...names.keys()].join('|'), 'g'), (name) => names.get(name)!)
    .replace(/(\p{Script=Latin})(?=\p{Script=Han})/gu, '$1 ')
    .replace(/^[\s*#-]*\p{Ll}/u, (start) => start.toUpperCase())
}

/** The sections that each summary has. Others are only written if the instructions ask for them. */
const ALWAYS = ['Key Discussion Points', 'Decisions', 'Open Questions']

/** The sample summary in the form that the instructions ask for. */
export function fromSample({ title, recap, sections, language }: SampleSummary, instructions: string) {
  const lines = (name: string) => sections.get(name) ?? []
  const plain = (name: string) => lines(name).map(withoutAnchor)
  const tasks = plain('action_items')
  const summary = [...sections]
    .filter(([name, said]) => said.length > 0 && /^[A-Z]/.test(name))
    .filter(([name]) => ALWAYS.includes(name) || instructions.includes(`"## ${name}" section`))
    .map(([name, said]) => `${heading(name, language)}\n\n${said.join('\n')}`)
  const pairs = (name: string) => plain(name).map((line) => line.split(/[:：] ?/))
  return {
    title,
    summary: [recap.join(textIn(language, { en: ' ', zh: '' })), ...summary].join('\n\n'),
    tasks,
    waiting_on: lines('waiting_on').map(withoutMark),
    follow_ups: lines('follow_ups').map(withoutMark),
    remember: lines('remember').map(withoutMark),
    handoff: {
      next: tasks[0],
      decisions: plain('Decisions'),
      emails: pairs('emails').map(([contact, recap]) => ({ contact, recap })),
      research: pairs('research').map(([topic, context]) => ({ topic, context }))[0],
      actions: tasks.map((ref) => ({ ref, due: /\d{4}-\d\d-\d\d/.exec(ref)?.[0] })),
    },
  }
}

function withoutMark(line: string): string {
  return line.replace(/^ *- /, '')
}

export function withoutAnchor(line: string): string {
  return withoutMark(line).replace(/ \[@[\d:]+\]$/, '')
}
