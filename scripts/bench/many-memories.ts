import { memoryPromptBlock } from '../../src/main/memory/prompt/prompt-block.ts'
import { type Figure, medians } from './figure.ts'
import { inFreshHome } from './fresh-home.ts'
import { makeMemories } from './make-memories.ts'

const MEMORIES = 2000

const QUESTIONS = [
  'what did we decide about the kestrel renewal last week?',
  '客户的合同价格谈得怎么样了',
  'who is the designer that I met at osprey?',
  'what am I working on?',
]

/**
 * Measures how long it takes to choose what the assistant gets of many memories with a question, without the search by meaning.
 */
export function measureManyMemories(): Promise<Figure[]> {
  return inFreshHome(measure)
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
      name: `Choosing from ${MEMORIES} memories for a question`,
      value: times.block,
      unit: 'ms',
      limit: 50,
    },
  ]
}
