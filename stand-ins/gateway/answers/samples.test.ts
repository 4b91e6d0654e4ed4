/*
 * Checks the sample conversations and the summaries that are made of them. Transcripts are built
 * from the timed utterances, cut at a chosen second if needed, and then read back as speech or
 * summarised. One test compares the quotations in the sample pages with what was said or shown.
 * The others look at how a summary changes as the recording grows, and at names from the screen.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { type Conversation, listConversations } from '../../conversations.ts'
import { presentationOf } from '../../slides.ts'
import { readSpeech } from './speech.ts'
import { writeSummary } from './summary.ts'

/**
 * The last two tests need the Harborline pilot to be the first of these.
 */
const conversations = listConversations()

/** The transcript of a conversation after this many seconds, which may be in the middle of a sentence. */
function transcriptOf({ utterances }: Conversation, seconds = Number.POSITIVE_INFINITY): string {
  // Cuts minutes and seconds out of the ISO time: 65,000 ms becomes "01:05". Hours would be lost.
  const clock = (ms: number) => new Date(ms).toISOString().slice(14, 19)
  return utterances
    .filter((one) => one.startMs < seconds * 1000)
    .map(({ speaker, startMs, endMs, text }) => {
      // Chinese has no spaces between words, so splitting at spaces wouldn't do.
      const words = [...new Intl.Segmenter('zh', { granularity: 'word' }).segment(text)]
      // Assumes an even pace: of 20 segments spoken from second 10 to 20, a cut at 15 keeps 10.
      // After the end there is no segment at this index, so the slice keeps the whole text.
      const heard = Math.floor((words.length * (seconds * 1000 - startMs)) / (endMs - startMs))
      return `## ${speaker === 'me' ? 'mic' : speaker}  _(${clock(startMs)} – ${clock(endMs)})_\n\n${text.slice(0, words[heard]?.index)}\n`
    })
    .join('\n')
}

test.each(conversations)(
  'every quotation in the sample summary of $id is said or shown in the conversation',
  (conversation) => {
    const page = readFileSync(
      `${import.meta.dirname}/../../conversations/${conversation.id}.summary.md`,
      'utf8',
    )
    const speech = readSpeech(transcriptOf(conversation)).map(({ text }) => text)
    const { template = '', slides = [] } = presentationOf(conversation) ?? {}
    const shown = [template, ...slides.flatMap(({ lines }) => lines)]
    // A quotation can name its first and last words with a dash between them, and each part is
    // looked up separately.
    const quoted = [...page.matchAll(/\[@(.*)\]$/gm)].flatMap(([, words]) => words!.split(' – '))
    // Comparing a list with an empty one makes a failure show the missing quotations.
    expect(quoted.filter((words) => ![...speech, ...shown].some((text) => text.includes(words)))).toEqual([])
  },
)

interface Written {
  title: string
  summary: string
  action_items: unknown[]
  waiting_on: string[]
}

const summaryAfter = (seconds: number, conversation: Conversation) =>
  writeSummary('', `TRANSCRIPT:\n${transcriptOf(conversation, seconds)}`) as unknown as Written

test.each(conversations)('a recording of $id has a summary wherever it stops', (conversation) => {
  for (let seconds = 16; seconds < 120; seconds += 2) {
    const { title, summary } = summaryAfter(seconds, conversation)
    // `points` is what stands between the first two headings.
    const [recap, points = ''] = summary.split(/\n\n## .*\n\n/)
    expect([title, recap, points]).not.toContain('')
    // Each detail is below its topic, and all dates are filled in.
    expect(points).toMatch(/^- \*\*/)
    // Braces would be placeholders that weren't filled in. Two spaces are allowed only as the
    // indent of a detail.
    expect(title + summary).not.toMatch(/[{}]| {2}(?!- )/)
  }
})

test.each(conversations)('$id has a promise, a decision or a date within 45 seconds', (conversation) => {
  const { action_items, waiting_on, summary } = summaryAfter(45, conversation)
  expect(action_items.length + waiting_on.length > 0 || /\d{4}-\d\d-\d\d/.test(summary)).toBe(true)
})

test('a summary contains what was said so far, without questions that were settled later', () => {
  const pilot = conversations[0]!
  expect(summaryAfter(35, pilot).summary).toContain(
    'Ines asked for three depots: Rotterdam, Antwerp and Gdansk.',
  )
  // By now the scope is settled with Hamburg in place of Gdansk, so the earlier request and the
  // open questions have to be gone.
  const later = summaryAfter(100, pilot)
  expect(later.title).toBe('Harborline pilot: depots and price')
  expect(later.summary).toContain('- **Pilot scope**: Rotterdam, Antwerp and Hamburg, 46 docks in all')
  expect(later.summary).not.toMatch(/asked for three depots|Start date|Open Questions/)
})

test('a summary uses the full names that were on the slides', () => {
  const transcript = `TRANSCRIPT:\n${transcriptOf(conversations[0]!, 60)}`
  const contact = 'Ines Moreau. [@00:06]'
  const summaryOf = (given: string) => (writeSummary('', given) as unknown as Written).summary
  // Shows that the last name isn't in the speech, so below it can only come from the screen text.
  expect(summaryOf(transcript)).not.toContain('Moreau')
  const shown = 'SCREEN TEXT (read off the screen):\n# On screen\n\n[00:06] Zoom\nOffer for Ines Moreau'
  expect(summaryOf(`${shown}\n\n${transcript}`)).toContain(contact)
})
