/*
 * Answers chat completions for signed-in accounts, under both the deepseek and the claude path. If
 * OMBREL_MODEL_URL is set, the fields go to that model server. Otherwise the first message
 * decides: the assistant's opening words lead to `converse`, which may call tools, and anything
 * else gets a text from `answerOf`.
 */
import { randomUUID } from 'node:crypto'
import { json, type Reply, type Request, type Routes } from '../serving.ts'
import { signedIn } from './account.ts'
import { answerOf } from './answers/choose.ts'
import { converse } from './assistant/converse.ts'
import { pictureText } from './assistant/picture-text.ts'
import { type Message, textOf } from './assistant/talk.ts'
import { askModelServer } from './model-server.ts'

export const completionRoutes: Routes = {
  'POST /v1/(?:deepseek|claude)/chat/completions': signedIn((_account, request) => complete(request)),
}

async function complete({ fields }: Request): Promise<Reply> {
  if (!Array.isArray(fields.messages)) return json({ error: 'The request has no messages.' }, 400)
  const server = process.env.OMBREL_MODEL_URL
  if (server) return askModelServer(server, fields)

  const messages = fields.messages as Message[]
  const [first] = messages
  if (first && textOf(first).startsWith("You are Ombrel, the user's personal assistant")) {
    return completion(converse(fields, await pictureText(messages)))
  }

  // Messages are grouped by role, so their order across roles is lost. `opening` keeps the user's
  // first message apart from the joined text.
  const said = (role: string) => messages.filter((message) => message.role === role).map(textOf)
  const asked = {
    instructions: said('system').join('\n\n'),
    given: said('user').join('\n\n'),
    opening: said('user')[0] ?? '',
    wantsJson: Boolean(fields.response_format),
  }
  return completion({ role: 'assistant', content: answerOf(asked) })
}

function completion(message: { role: string; content: string | null; tool_calls?: unknown[] }): Reply {
  // The caller learns from `finish_reason` whether to run tools or to take the content as the
  // final answer.
  const finish_reason = message.tool_calls ? 'tool_calls' : 'stop'
  return json({ id: randomUUID(), choices: [{ index: 0, message, finish_reason }], usage: {} })
}
