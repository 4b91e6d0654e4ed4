// The prompt for the model that writes the page "What I know about you".

import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { excerpt, inOneLine } from '../../shared/text.ts'
import { languageDecisionLine } from '../../shared/words/dominant-language.ts'

const INSTRUCTIONS = `You arrange what a personal assistant has learned about ONE user into a page the user will read: "What I know about you".
You receive memories, one per line: id | type | topic | description | first lines of the body.
Return JSON only: {"language":"en" or "zh","intro":"one warm, plain sentence to the user","sections":[{"key":"basics|work|people|life|style|ombrel","items":[{"text":"...","ids":["id", ...]}]}]}
Sections, in this order, omit the empty ones:
- basics: who they are — name, where they are based, languages, role.
- work: what they work on, projects, decisions that still stand.
- people: who they work and live with, and each person's role.
- life: routines, interests, recurring obligations outside work.
- style: how they like answers, notes and summaries written.
- ombrel: how they use this assistant — usual meeting setup, reminder times, active hours, contacts they gave.
Rules: every item is ONE short sentence addressed to the user ("You …"), in the dominant language of the memories, stating only what the listed memories say — no guesses, no advice, no praise. Merge memories that say the same thing into one item and list all their ids. Every item lists at least one id, copied exactly. Skip memories that are stale, trivial, or about a single past event. At most 12 items per section.`

export function aboutMessages(memories: MemoryEntry[]): { role: 'system' | 'user'; content: string }[] {
  const lines = memories.map(lineOf).join('\n')
  return [
    { role: 'system', content: INSTRUCTIONS + languageDecisionLine(lines, 'the memories') },
    { role: 'user', content: `MEMORIES (${memories.length}):\n${lines}` },
  ]
}

function lineOf({ name, type, topic, description, body }: MemoryEntry): string {
  return [name, type, topic ?? '-', excerpt(description, 0, 140), excerpt(inOneLine(body), 0, 220)].join(
    ' | ',
  )
}
