import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { memoryPromptBlock } from '../../src/main/memory/prompt/prompt-block.ts'
import { MEMORY_TYPES } from '../../src/shared/contract/memory.ts'
import { type Figure, medians } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'

const MEMORIES = 2000
const WORDS =
  'kestrel osprey pricing renewal launch budget supplier designer prefers meets every second Monday office client roadmap tea'.split(
    ' ',
  )
const CHINESE = '产品定位客户合同价格预算会议安排项目进展同事团队学习旅行计划决定喜欢喝茶每周例会'

const QUESTIONS = [
  'what did we decide about the kestrel renewal last week?',
  '客户的合同价格谈得怎么样了',
  'who is the designer that I met at osprey?',
  'what am I working on?',
]

/** What the assistant is told with each question, out of many memories; the vector of the question is left aside. */
export function measureManyMemories(): Promise<Figure[]> {
  return inFreshHome(measure)
}

export function makeMemories(home: string, count: number): void {
  const folder = join(home, '.ombrel', 'memory')
  mkdirSync(folder, { recursive: true })
  for (let number = 0; number < count; number++)
    writeFileSync(join(folder, `memory-${number}.md`), memory(number))
}

async function measure(home: string): Promise<Figure[]> {
  makeMemories(home, MEMORIES)
  const times = await medians(25, {
    async block() {
      const begin = performance.now()
      for (const question of QUESTIONS) await memoryPromptBlock(question)
      return (performance.now() - begin) / QUESTIONS.length
    },
  })
  return [
    {
      name: `What the assistant is told out of ${MEMORIES} memories`,
      value: times.block,
      unit: 'ms',
      limit: 50,
    },
  ]
}

/** Every third is in Chinese. */
function memory(number: number): string {
  const text = (length: number) =>
    Array.from({ length }, () =>
      number % 3 === 0 ? CHINESE[random(CHINESE.length)] : `${WORDS[random(WORDS.length)]} `,
    ).join('')
  const name = JSON.stringify([text(3).trim()])
  const type = MEMORY_TYPES[number % MEMORY_TYPES.length]
  return `---\nname: "memory-${number}"\ndescription: "${text(12)}"\ntype: ${type}\naliases: ${name}\n---\n\n${text(60)}\n`
}

function random(below: number): number {
  return Math.floor(Math.random() * below)
}
