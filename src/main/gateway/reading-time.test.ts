import { testReadingTime } from '../../testing/hostile-texts.ts'
import { ModelRefusal } from './model-failure.ts'
import { readModelReply } from './model-reply.ts'
import { objectIn, parseToolArgs } from './reply-json.ts'

testReadingTime({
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
