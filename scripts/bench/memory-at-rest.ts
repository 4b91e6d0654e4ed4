import { setTimeout as wait } from 'node:timers/promises'
import { startBareNode } from './bare-node.ts'
import type { Figure } from './figure.ts'
import { memoryOf } from './process-cost.ts'
import type { Subject } from './subject.ts'

/** After this time, the work that follows the start is done. */
const REST_MS = 8000

/** Measures how much memory the core uses when nothing happens. An empty Node process is the yardstick. */
export async function measureMemory(subject: Subject): Promise<Figure[]> {
  const node = await startBareNode()
  await wait(REST_MS)
  const [core, bare] = [memoryOf(subject.pid()), memoryOf(node.pid)]
  node.end()
  return [
    {
      name: 'Memory of the core at rest',
      value: core,
      unit: 'MB',
      yardstick: { name: 'bare Node', value: bare },
    },
  ]
}
