// Plays the language models of the gateway. Import this file before any module that talks to the gateway.

import { type Asked, answer, requests } from './local-programs.ts'

export const PREMIUM = 'POST /v1/claude/chat/completions'
export const IN_HOUSE = 'POST /v1/deepseek/chat/completions'

export type Reply = Record<string, unknown>

/** The reply of a model in the form in which the gateway passes it on. */
export function saying(reply: Reply | string) {
  const content = typeof reply === 'string' ? reply : JSON.stringify(reply)
  return { body: { choices: [{ message: { role: 'assistant', content } }] } }
}

/** The reply of a model that calls a tool. */
export const calling = (name: string, args: object = {}) => callingAll([name, args])

/** The reply of a model that calls several tools at once. */
export function callingAll(...calls: [name: string, args: object][]) {
  const tool_calls = calls.map(([name, args]) => ({ function: { name, arguments: JSON.stringify(args) } }))
  return { body: { choices: [{ message: { tool_calls } }] } }
}

/** Returns the questions that the in-house model was asked, without the instructions before them. */
export function questions(): string[] {
  const asked = requests.filter(({ route }) => route === IN_HOUSE)
  return asked.map(({ body }) => JSON.parse(body).messages.at(-1).content)
}

/**
 * Sets how the in-house model answers when a summary is written: `draft` is its reply for the quick draft, and `full`
 * the one for the final summary.
 */
export function answerInHouse(models: { draft?: Played; full?: Played }): void {
  answer(IN_HOUSE, async (asked) => {
    const played = asked.body.includes('"thinking"') ? models.draft : models.full
    return typeof played === 'function' ? played(asked) : (played ?? { status: 503 })
  })
}

type PlainAnswer = { status?: number; body?: unknown; cuts?: boolean }
type Played = PlainAnswer | ((asked: Asked) => PlainAnswer | Promise<PlainAnswer>)

/** Returns a transcript with this many utterances, each of about a hundred characters. */
export function talk(utterances: number): string {
  const words =
    'We agreed to move the launch of the reporting module to the second week of October, as planned.'
  const at = (minute: number) => `${String(minute).padStart(2, '0')}:00`
  return Array.from({ length: utterances }, (_, n) => {
    const label = n % 2 ? 'system' : 'mic'
    return `## ${label}  _(${at(n)} – ${at(n + 1)})_\n\n${words}\n`
  }).join('\n')
}

export const SECTIONS =
  'Maya and Tom planned the launch.\n\n## Key Discussion Points\n- **Launch**: moved [@01:00]'
