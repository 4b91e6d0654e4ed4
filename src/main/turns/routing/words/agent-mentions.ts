// Reads the "@" tags of a message, and takes the words away with which an agent is spoken to.

import type { AgentId } from '../../../../shared/agent-profiles.ts'
import { findNames, NAMES } from './agent-names.ts'

export interface Mentions {
  /** The agents with an "@", in their order. */
  agents: AgentId[]
  /** The text without these tags, and without the words that join them. */
  stripped: string
}

const MOST_BETWEEN = 20
const JOINER = /^\s*(?:[,，、/&+]?\s*(?:and|or|und|y|et)|[,，、/&+]|和|与|跟|及|以及|或者?)?\s*$/i

/** Whether two agents are asked together if this stands between them. */
export const joins = (between: string) => between.length < MOST_BETWEEN && JOINER.test(between)

export function parseMentions(text: string): Mentions {
  const tags = findNames(text).filter(({ at }) => at)
  let stripped = ''
  let from = 0
  for (const { index, end } of tags) {
    const before = text.slice(from, index)
    if (from === 0 || !joins(before)) stripped += before
    from = end
  }
  stripped += text.slice(from)
  return {
    agents: [...new Set(tags.map(({ id }) => id))],
    stripped: stripped
      .replace(/[ \t]{2,}/g, ' ')
      .replace(/^[\s,，:：]+/, '')
      .trimEnd(),
  }
}

const NAME = `@?(?:${NAMES})(?![a-z0-9])`
const SEVERAL_NAMES = `${NAME}(?:\\s*(?:和|与|跟|、|and\\b|&)\\s*${NAME})*`
const HOW = '都|一起|各自|分别|来|去|帮我|帮忙|负责|(?:both|together|each|please)\\b'
const SPEAKS_TO = new RegExp(
  `^(?:(?:让|叫|请|麻烦|派给?|交给|用|换|(?:ask|have|let|get|tell|use|try)\\b)\\s*${SEVERAL_NAMES}\\s*(?:${HOW}|to\\b)?|${SEVERAL_NAMES}\\s*(?:${HOW}))\\s*[,，:：]?`,
  'i',
)
/** No message speaks to agents with more words than this. */
const MOST_CHARS = 160

/** Returns what a message wants to have done, without the words that speak to agents. */
export function taskIn(text: string): string {
  return stripBareLead(parseMentions(text).stripped || text)
}

/** "Ask Codex to list the changes" becomes "list the changes". */
export function stripBareLead(text: string): string {
  const trimmed = text.trim()
  const [lead] = SPEAKS_TO.exec(trimmed.slice(0, MOST_CHARS)) ?? ['']
  const task = trimmed.slice(lead.length).trim()
  return lead && task.length >= 2 ? task : text
}
