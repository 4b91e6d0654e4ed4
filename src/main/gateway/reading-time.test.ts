import { testReadingTime } from '../../testing/hostile-texts.ts'
import { logTail, scrubLine } from './log-scrubbing.ts'
import { ModelRefusal } from './model-failure.ts'
import { readModelReply } from './model-reply.ts'
import { objectIn, parseToolArgs } from './reply-json.ts'

const NOW = Date.parse('2026-10-09T12:00:00Z')

testReadingTime({
  'a line of the log': scrubLine,
  'a log': (text) => logTail(`2026-10-09T12:00:00Z ${text}`, NOW, 60_000, 200),
  "a model's reply": (text) => [
    objectIn(text),
    readModelReply({ choices: [{ message: { content: `<think>${text}` } }] }, []),
  ],
  'a refusal': (text) => [
    new ModelRefusal('assist', 400, text),
    new ModelRefusal('assist', 400, `request is ${text}`),
  ],
  'the arguments of a call': (text) => [parseToolArgs(text), parseToolArgs(`{"a": "${text}`)],
})
