import { readdirSync, readFileSync } from 'node:fs'
import { listConversations } from '../../conversations.ts'
import { dateText, dayIn } from './dates.ts'
import { isNamed, type Sentence } from './speech.ts'
import { anchor, heading } from './wording.ts'

// The sample conversations come with minutes that a person wrote, since no rule writes as well. A line ends with words of
// the conversation, as in "[@We start on]", and counts once they have been said. {date} is the day that was named there,
// {me} the user.

interface SampleMinutes {
  title: string
  recap: string[]
  /** The lines under each heading. */
  sections: Map<string, string[]>
}

/** Shorter sentences are said by everybody. */
const SHORTEST_OWN = 12
const FOLDER = new URL('../../conversations/', import.meta.url)

/** The minutes of the conversation that this speech comes from, as far as it went; null for any other speech. */
export function sampleMinutes(speech: Sentence[], user: string): SampleMinutes | null {
  for (const name of readdirSync(FOLDER).filter((file) => file.endsWith('.minutes.md'))) {
    const page = readFileSync(new URL(name, FOLDER), 'utf8')
    const [, title = '', recap = '', ...parts] = page.split(/^##? (.*)\n/m)
    const opening = /\[@(.*)\]/.exec(recap)![1]!
    if (!speech.some(({ text }) => text.includes(opening))) continue
    const names = new Map([['{me}', user], ...presentNames(name.replace('.minutes.md', ''), speech)])
    const sections = new Map<string, string[]>()
    for (let at = 0; at < parts.length; at += 2)
      sections.set(parts[at]!, saidLines(parts[at + 1]!, speech, names))
    const hasTopics = sections.get('Key Discussion Points')!.length > 0
    return hasTopics ? { title, recap: saidLines(recap, speech, names).map(withoutAnchor), sections } : null
  }
  return null
}

/** Speakers can have been renamed since: what the transcript now calls those who said the conversation's words. */
function presentNames(id: string, speech: Sentence[]): [string, string][] {
  const { people, utterances } = listConversations().find((one) => one.id === id)!
  const others = people.filter(({ name }) => name !== 'me')
  return others.flatMap(({ name, label }): [string, string][] => {
    const words = utterances.filter((one) => one.label === label).map(({ text }) => text)
    const said = speech.find(
      ({ text }) => text.length > SHORTEST_OWN && words.some((one) => one.includes(text)),
    )
    return said && isNamed(said.who) ? [[name, said.who]] : []
  })
}

function saidLines(block: string, speech: Sentence[], names: Map<string, string>): string[] {
  const said: string[] = []
  let isTopicSaid = false
  for (const line of block.split('\n').filter(Boolean)) {
    const [, text = line, words = ''] = /^(.*) \[@(.*)\]$/.exec(line) ?? []
    const source = speech.find((one) => one.text.includes(words))
    if (!text.startsWith(' ')) isTopicSaid = Boolean(source)
    if (source && isTopicSaid) said.push(filled(text, source, names) + (words && anchor(source)))
  }
  // A person's name without anything under it.
  return said.filter((line, index) => !line.endsWith('**') || said[index + 1]?.startsWith(' '))
}

function filled(text: string, source: Sentence, names: Map<string, string>): string {
  const day = dayIn(source.text)
  return text
    .replaceAll('{date}', day ? dateText(day) : '')
    .replace(new RegExp([...names.keys()].join('|'), 'g'), (name) => names.get(name)!)
    .replace(/(\p{Script=Latin})(?=\p{Script=Han})/gu, '$1 ')
    .replace(/^[\s*-]*\p{Ll}/u, (start) => start.toUpperCase())
}

/** Other sections are written when the instructions ask for them. */
const ALWAYS = ['Key Discussion Points', 'Decisions', 'Open Questions']

/** In the form that the instructions ask for. */
export function fromSample(
  { title, recap, sections }: SampleMinutes,
  instructions: string,
  chinese: boolean,
) {
  const lines = (name: string) => sections.get(name) ?? []
  const plain = (name: string) => lines(name).map(withoutAnchor)
  const tasks = plain('action_items')
  const summary = [...sections]
    .filter(([name, said]) => said.length > 0 && /^[A-Z]/.test(name))
    .filter(([name]) => ALWAYS.includes(name) || instructions.includes(`"## ${name}" section`))
    .map(([name, said]) => `${heading(name, chinese)}\n\n${said.join('\n')}`)
  const pairs = (name: string) => plain(name).map((line) => line.split(/[:：] ?/))
  return {
    title,
    summary: [recap.join(chinese ? '' : ' '), ...summary].join('\n\n'),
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
