// Collects the output of a running agent, up to a limit, and reports its steps while it works.

import type { AgentEvent, AgentResult, AgentStep } from './agent-output.ts'

export interface RunOutput {
  take(chunk: string): void
  /** Reads the last line if it has no line break at its end. */
  finish(): void
  /** Everything that was printed, except for events. */
  plain: string
  /** The answer, if the agent has sent it as an event. */
  result: AgentResult | null
  hasEvents: boolean
  /** How many characters were printed, without the pieces of messages that are printed again as a whole. */
  printed: number
}

const MOST_CHARS = 512 * 1024
const NOTHING = { plain: '', result: null, hasEvents: false, printed: 0 }

/** A few letters of a message that Claude Code is still writing. */
const PIECE = '{"type":"stream_event"'

/** For agents that print events: one JSON object per line. */
export function eventOutput(
  parseLine: (line: string) => AgentEvent | null,
  listeners: {
    onStep?: (step: AgentStep) => void
    onText?: (piece: string) => void
    onQuota?: (resetsAt: number | null, isWaiting?: boolean) => void
    onSignedOut: () => void
  },
): RunOutput {
  let unfinished = ''

  function takeLine(line: string): void {
    const text = line.trim()
    if (!text) return
    if (text.startsWith(PIECE)) output.printed -= line.length
    if (!text.startsWith('{') || !text.endsWith('}')) {
      output.plain = `${output.plain}${line}\n`.slice(-MOST_CHARS)
      return
    }
    output.hasEvents = true
    const event = parseLine(text)
    if (event?.kind === 'steps') for (const step of event.steps) listeners.onStep?.(step)
    if (event?.kind === 'text') listeners.onText?.(event.text)
    if (event?.kind === 'quota') listeners.onQuota?.(event.resetsAt, event.isWaiting)
    if (event?.kind === 'signedOut') listeners.onSignedOut()
    if (event?.kind === 'result') output.result = event.result
  }

  const output: RunOutput = {
    ...NOTHING,
    take(chunk) {
      output.printed += chunk.length
      const lines = (unfinished + chunk).split('\n')
      unfinished = lines.pop()!.slice(-MOST_CHARS)
      for (const line of lines) takeLine(line)
    },
    finish() {
      takeLine(unfinished)
      unfinished = ''
    },
  }
  return output
}

/** For the other agents, whose whole output is the answer. Too long an answer is cut off, and `onFull` is called. */
export function textOutput(onFull: () => void, onText = (_piece: string) => {}): RunOutput {
  let isFull = false
  const output: RunOutput = {
    ...NOTHING,
    take(chunk) {
      output.printed += chunk.length
      if (isFull) return
      const fitting = chunk.slice(0, MOST_CHARS - output.plain.length)
      output.plain += fitting
      onText(fitting)
      if (fitting.length === chunk.length) return
      isFull = true
      output.plain += '\n… [output truncated]'
      onFull()
    },
    finish() {},
  }
  return output
}
