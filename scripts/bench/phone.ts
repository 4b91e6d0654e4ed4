import { setTimeout as wait } from 'node:timers/promises'
import { tokenOf } from '../../stand-ins/testing.ts'
import type { Figure } from './figure.ts'
import { memoryOf } from './process-cost.ts'
import type { Subject } from './subject.ts'

const RECORDING_MB = 200
const LOOK_MS = 20

interface Waits {
  longest: number
  /** 99 of 100 waits are not longer than this. */
  usual: number
}

/** Measures how long requests wait, and how much memory is needed, while a long recording arrives from the phone. */
export async function measurePhone(subject: Subject): Promise<Figure[]> {
  const lookInMailbox = 'void ombrel.live.open()'
  // Loads the page of this window, so that later it only has to be shown.
  await subject.run('await ombrel.live.open()')
  await wait(3000)
  await subject.run('await ombrel.live.hide()')
  const quiet = await subject.run<Waits>(`
    ${lookInMailbox}
    ${waitsUntil('performance.now() - begin > 2000')}`)
  await subject.run('await ombrel.live.hide()')
  const id = await sendRecording(subject)
  const memory = watchMemory(subject.pid())
  // The core looks for new recordings when a window gets the focus.
  const busy = await subject.run<Waits>(`
    ${lookInMailbox}
    let isHere = false
    const look = setInterval(async () => {
      isHere = (await ombrel.meetings.list(5)).some(({ id }) => id === ${JSON.stringify(id)})
      if (isHere) clearInterval(look)
    }, 100)
    ${waitsUntil('isHere')}`)
  const added = await memory.end()
  await subject.run('await ombrel.live.hide()')
  return [
    {
      name: `Memory added by a phone recording of ${RECORDING_MB} MB`,
      value: added,
      unit: 'MB',
      limit: RECORDING_MB * 1.5,
    },
    {
      name: 'Wait of 99 in 100 requests meanwhile',
      value: busy.usual,
      unit: 'ms',
      // Nobody notices a shorter wait. This limit also holds on a busy computer.
      limit: 100,
    },
    {
      name: 'The longest wait of a request meanwhile',
      value: busy.longest,
      unit: 'ms',
      yardstick: { name: 'with nothing to fetch', value: quiet.longest },
    },
  ]
}

async function sendRecording({ gateway }: Subject): Promise<string> {
  const answer = await fetch(`${gateway.url}/phone/recording`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${tokenOf()}` },
    body: JSON.stringify({ conversation: '1-harborline-pilot', soundBytes: RECORDING_MB * 1e6 }),
  })
  return ((await answer.json()) as { id: string }).id
}

/** Returns the end of a script that sends one request after the other, and measures how long each of them waits. */
const waitsUntil = (isOver: string) => `
  const begin = performance.now()
  const waits = []
  while (!(${isOver})) {
    const asked = performance.now()
    await ombrel.startup.status()
    waits.push(performance.now() - asked)
    await new Promise((later) => setTimeout(later, 1))
  }
  waits.sort((one, other) => one - other)
  return { longest: waits.at(-1), usual: waits[Math.floor(waits.length * 0.99)] }`

/** Watches the memory of a process. `end` returns by how much it had grown when it was largest. */
function watchMemory(pid: number): { end(): Promise<number> } {
  const before = memoryOf(pid)
  let isWatching = true
  const watching = (async () => {
    let most = before
    while (isWatching) {
      most = Math.max(most, memoryOf(pid))
      await wait(LOOK_MS)
    }
    return most - before
  })()
  return {
    end() {
      isWatching = false
      return watching
    },
  }
}
