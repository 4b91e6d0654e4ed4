// If OMBREL_MODEL_URL is set, requests to the language model are passed on to that server, which has to speak the common
// chat-completions protocol. It can run a model on this machine.

import { patientFetch } from '../../src/main/foundation/network/patient-fetch.ts'
import { json, type Reply } from '../serving.ts'

interface Message {
  [field: string]: unknown
}

interface Completion {
  choices?: { message?: { content?: string | null } }[]
}

/** A model on this machine may need very long. The application has its own, shorter limit. */
const ANSWER_MS = 60 * 60_000

/** The key, the name of the model or the account is wrong, or the model is still being loaded. */
const NOT_READY = [401, 402, 403, 404, 503]

/** Some servers send the thoughts of a reasoning model before the answer, in the same text. */
const THOUGHTS = /^\s*<think>[\s\S]*?<\/think>\s*/

export async function askModelServer(address: string, asked: Record<string, unknown>): Promise<Reply> {
  const base = address.replace(/\/+$|\/chat\/completions\/?$/, '')
  try {
    const { thinking, ...rest } = asked
    const messages = (asked.messages as Message[]).map(({ cache, reasoning_content, ...message }) => message)
    const body = { ...rest, messages, model: await modelName(base) }
    let answer = await post(`${base}/chat/completions`, body)
    if (answer.status === 400 && asked.response_format) {
      // Some servers don't support the JSON mode. The instructions ask for JSON too, so the request is sent again without the
      // mode.
      answer = await post(`${base}/chat/completions`, { ...body, response_format: undefined })
    }
    if (!answer.ok) {
      const said = await answer.text()
      // Some servers also answer 404 if the model can't see pictures. Ombrel then leaves them out.
      if (NOT_READY.includes(answer.status) && !/image/i.test(said)) throw new Error(said)
      return { status: answer.status, body: said }
    }
    const completion = (await answer.json()) as Completion
    for (const { message } of completion.choices ?? []) {
      if (message?.content) message.content = message.content.replace(THOUGHTS, '')
    }
    return json(completion)
  } catch (error) {
    const { message, cause } = error as Error
    const why = (cause as Error)?.message ?? message
    return json({ error: 'model_server_unavailable', message: why }, 502)
  }
}

async function modelName(base: string): Promise<string> {
  if (process.env.OMBREL_MODEL_NAME) return process.env.OMBREL_MODEL_NAME
  const answer = await fetch(`${base}/models`, { headers: headers() })
  const { data = [] } = (await answer.json()) as { data?: { id: string }[] }
  if (!data[0]) throw new Error('it offers no model')
  return data[0].id
}

function post(address: string, body: unknown): Promise<Response> {
  const signal = AbortSignal.timeout(ANSWER_MS)
  return patientFetch(address, { method: 'POST', headers: headers(), body: JSON.stringify(body), signal })
}

function headers(): Record<string, string> {
  const { OMBREL_MODEL_KEY: key } = process.env
  return { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) }
}
