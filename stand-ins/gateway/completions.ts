import { randomUUID } from 'node:crypto'
import { json, type Reply, type Request, type Routes } from '../serving.ts'
import { signedIn } from './account.ts'

interface Message {
  role: string
  content: unknown
}

export const completionRoutes: Routes = {
  'POST /v1/deepseek/chat/completions': signedIn((_account, request) => complete(request)),
  'POST /v1/claude/chat/completions': signedIn((_account, request) => complete(request)),
}

function complete({ fields }: Request): Reply {
  const messages = fields.messages as Message[]
  return json({
    id: randomUUID(),
    choices: [
      {
        index: 0,
        message: { role: 'assistant', content: fields.response_format ? '{}' : String(messages.length) },
        finish_reason: 'stop',
      },
    ],
    usage: {},
  })
}
