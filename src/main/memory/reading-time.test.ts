/*
 * Passes the functions that parse, clean and compare memory texts to testReadingTime, with one
 * callback for each kind of text. The callbacks only run the functions on the text they are given;
 * no expected results stand here.
 */
import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { agentHaving } from './agent-skills-text.ts'
import { cleanAliases, cleanPeople } from './aliases-and-people.ts'
import { keepsTheRest, saysAllOf } from './kept-words.ts'
import { fileMeetingFacts } from './learning/fact-labels.ts'
import { nameOfFile, normalizeName, parseMemoryFile, writtenMemory } from './memory-file.ts'
import { sensitiveQuery } from './private-topics.ts'

/**
 * A fixed time, so that parsing does not depend on the clock.
 */
const NOW = Date.parse('2026-10-09T12:00:00Z')

const memory = (body: string) =>
  ({ name: 'a', type: 'fact', description: '', updatedAt: 0, body }) satisfies MemoryEntry

// A callback puts its text into several places at once, such as the front matter and the body, so
// that one run covers each of them.
testReadingTime({
  'two memories': (text) => [
    saysAllOf(memory(text), memory(text)),
    keepsTheRest(`a, ${text}`, memory(text), text),
  ],
  'a memory': (text) => [
    parseMemoryFile('a', `---\na:\n${text}\n---\n${text}`, NOW),
    writtenMemory(memory(text), `---\na: ${text}\n---\n${text}`),
    nameOfFile(`${text}.md`),
    normalizeName(`a${text}`),
  ],
  'the fields of a memory': (text) => [cleanAliases(text), cleanPeople(text), cleanPeople([text])],
  "a model's reply about a fact": (text) =>
    fileMeetingFacts([text], { facts: [{ n: 1, name: text, people: [text] }] }, text),
  'a question about private matters': sensitiveQuery,
  "an agent's skill": (text) =>
    agentHaving(`\n\nClaude Code [claude]\n- ${text}\r\n\n${text} [claude]\n- a`, 'lumo'),
})
