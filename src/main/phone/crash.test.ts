// The application may end at any moment: from then on it changes nothing any more, neither on the disk nor on the gateway.
// Each run here ends one change later than the one before, until one comes to its end.

import { AsyncLocalStorage } from 'node:async_hooks'
import { afterEach, expect, test, vi } from 'vitest'
import { usePhone } from '../../testing/signed-in-phone.ts'

const lives = vi.hoisted(() => ({
  current: undefined as AsyncLocalStorage<{ changesLeft: number }> | undefined,
}))
lives.current = new AsyncLocalStorage()

function change(): void {
  const life = lives.current?.getStore()
  if (life && life.changesLeft-- <= 0) throw new Error('the application has ended')
}

function mortal<Module extends object>(module: Module, names: (keyof Module)[]): Module {
  const functions = names.map((name) => {
    const real = module[name] as (...given: unknown[]) => unknown
    const whileAlive = (...given: unknown[]) => {
      change()
      return real(...given)
    }
    return [name, whileAlive]
  })
  return { ...module, ...Object.fromEntries(functions) }
}

vi.mock('node:fs', async (original) =>
  mortal(await original<typeof import('node:fs')>(), ['mkdirSync', 'renameSync', 'rmSync', 'writeFileSync']),
)
vi.mock('node:fs/promises', async (original) =>
  mortal(await original<typeof import('node:fs/promises')>(), ['mkdir', 'rm', 'writeFile']),
)
const realFetch = fetch
vi.stubGlobal('fetch', (address: string, init?: RequestInit) => {
  if (init?.method === 'DELETE') change()
  return realFetch(address, init)
})

const { gateway, phone } = await usePhone()
const { getMeeting } = await import('../meetings/meeting-store.ts')
const { readSummaryFile } = await import('../meetings/summary/summary-file.ts')
const { listWikiPages } = await import('../knowledge/page-list.ts')
const { readPending } = await import('../minutes/pending.ts')
const { takeWork } = await import('../tasks/work-queue.ts')
const { pullMobileMeetings } = await import('./mailbox.ts')
afterEach(() => void vi.useRealTimers())

/** Sends something new before each run, and lets the next start of the application find what the run has left. */
async function endEverywhere(
  path: string,
  sent: (run: number) => object,
  check: (id: string, run: number) => unknown,
) {
  vi.useFakeTimers({ toFake: ['Date'] })
  await gateway.say('{"summary": "We met."}', undefined, { times: 0 })
  const life = { changesLeft: 0 }
  for (let run = 0; life.changesLeft <= 0; run++) {
    // Ids are as fine as seconds.
    vi.setSystemTime(Date.now() + 1000)
    const { id } = await phone<{ id: string }>('POST', path, sent(run))
    life.changesLeft = run
    await lives.current!.run(life, pullMobileMeetings)
    await pullMobileMeetings()
    expect(await phone('GET', '/phone/todos')).toMatchObject({ sending: 0 })
    await check(id, run)
  }
}

test('a meeting is found whole by the next start, wherever this one ended', async () => {
  await endEverywhere(
    '/phone/recording',
    () => ({ conversation: '6-supplier-call' }),
    async (id) => {
      const { folder, transcriptRaw } = (await getMeeting(id))!
      expect(transcriptRaw).toContain('Room')
      const pages = await listWikiPages()
      expect(pages.filter(({ relPath }) => relPath.includes(id.split('/')[1]!))).toHaveLength(1)
      expect(id in readPending() || readSummaryFile(folder)).toBeTruthy()
    },
  )
})

/** With a picture it could be another page of the same words. */
const PICTURE = Buffer.from('a picture').toString('base64')

test('a clip is filed once, wherever the application ended', async () => {
  const text = (run: number) => `# Clip ${run}\n\nIt says what no other clip says.`
  await endEverywhere(
    '/phone/clip',
    (run) => ({ text: text(run), photos: [PICTURE] }),
    async (_, run) => {
      const pages = await listWikiPages()
      expect(pages.filter(({ title }) => title === `Clip ${run}`)).toHaveLength(1)
      expect(takeWork('clip-saved')).toHaveLength(1)
    },
  )
})
