/*
 * Writes numbered Markdown files with a head of fields and a random text, whose types take turns.
 * The words differ with each call, but the file names don't, so another call overwrites the same
 * numbers.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MEMORY_TYPES } from '../../src/shared/contract/bot-memory.ts'

const WORDS =
  'kestrel osprey pricing renewal launch budget supplier designer prefers meets every second Monday office client roadmap tea'.split(
    ' ',
  )
const CHINESE = '产品定位客户合同价格预算会议安排项目进展同事团队学习旅行计划决定喜欢喝茶每周例会'

/** Writes memories of random words into a home folder. Every third is in Chinese. */
export function makeMemories(home: string, count: number): void {
  const folder = join(home, '.ombrel', 'memory')
  mkdirSync(folder, { recursive: true })
  for (let number = 0; number < count; number++)
    writeFileSync(join(folder, `memory-${number}.md`), memory(number))
}

function memory(number: number): string {
  // The length counts characters in Chinese and words otherwise.
  const text = (length: number) =>
    Array.from({ length }, () =>
      number % 3 === 0 ? CHINESE[random(CHINESE.length)] : `${WORDS[random(WORDS.length)]} `,
    ).join('')
  // A JSON list in one line is also valid YAML, which the head needs.
  const name = JSON.stringify([text(3).trim()])
  const type = MEMORY_TYPES[number % MEMORY_TYPES.length]
  return `---\nname: "memory-${number}"\ndescription: "${text(12)}"\ntype: ${type}\naliases: ${name}\n---\n\n${text(60)}\n`
}

function random(below: number): number {
  return Math.floor(Math.random() * below)
}
