import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { type Conversation, listConversations } from '../../conversations.ts'
import { writeMinutes } from './minutes.ts'
import { readSpeech } from './speech.ts'

const conversations = listConversations()

function transcriptOf({ utterances }: Conversation, untilMs = Number.POSITIVE_INFINITY): string {
  const clock = (ms: number) => new Date(ms).toISOString().slice(14, 19)
  return utterances
    .filter((one) => one.endMs <= untilMs)
    .map((one) => `## ${one.label}  _(${clock(one.startMs)} – ${clock(one.endMs)})_\n\n${one.text}\n`)
    .join('\n')
}

test.each(conversations)('the minutes of $id rest on words that are said in it', (conversation) => {
  const page = readFileSync(
    `${import.meta.dirname}/../../conversations/${conversation.id}.minutes.md`,
    'utf8',
  )
  const speech = readSpeech(transcriptOf(conversation))
  const quoted = [...page.matchAll(/\[@(.*)\]$/gm)].map(([, words]) => words!)
  expect(quoted.filter((words) => !speech.some(({ text }) => text.includes(words)))).toEqual([])
})

test('minutes tell only what was said before the meeting ended', () => {
  const transcript = transcriptOf(conversations[0]!, 150_000)
  const minutes = writeMinutes('', `TRANSCRIPT:\n${transcript}`)
  const beginning =
    /^You, Tomas Berg and Priya Nair settled .*\n\n## Key Discussion Points\n\n- \*\*Pilot scope/
  expect(minutes).toMatchObject({ summary: expect.stringMatching(beginning), action_items: [] })
  expect(minutes).not.toMatchObject({ summary: expect.stringMatching(/Price|By person|Open Questions/) })
})
