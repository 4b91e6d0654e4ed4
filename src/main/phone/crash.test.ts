// Crashes the import from the phone at every possible place. A run is allowed a number of changes, on the disk and on
// the gateway. All further changes fail, as if the application had ended. Each run is allowed one more, until one run
// gets to its end.

import { AsyncLocalStorage } from 'node:async_hooks'
import { afterEach, expect, test, vi } from 'vitest'
import { usePhone } from '../../testing/signed-in-phone.ts'

const runs = vi.hoisted(() => ({
  current: undefined as AsyncLocalStorage<{ changesLeft: number }> | undefined,
}))
runs.current = new AsyncLocalStorage()

function countChange(): void {
  const run = runs.current?.getStore()
  if (run && run.changesLeft-- <= 0) throw new Error('the application has ended')
}

/** Returns a module whose functions with these names count as a change. */
function withCountedChanges<Module extends object>(module: Module, names: (keyof Module)[]): Module {
  const functions = names.map((name) => {
    const real = module[name] as (...given: unknown[]) => unknown
    const counted = (...given: unknown[]) => {
      countChange()
      return real(...given)
    }
    return [name, counted]
  })
  return { ...module, ...Object.fromEntries(functions) }
}

vi.mock('node:fs', async (original) =>
  withCountedChanges(await original<typeof import('node:fs')>(), [
    'mkdirSync',
    'renameSync',
    'rmSync',
    'writeFileSync',
  ]),
)
vi.mock('node:fs/promises', async (original) =>
  withCountedChanges(await original<typeof import('node:fs/promises')>(), ['mkdir', 'rm', 'writeFile']),
)
const realFetch = fetch
vi.stubGlobal('fetch', (address: string, init?: RequestInit) => {
  if (init?.method === 'DELETE') countChange()
  return realFetch(address, init)
})

const { gateway, phone } = await usePhone()
const { getMeeting } = await import('../meetings/meeting-store.ts')
const { readSummaryFile } = await import('../meetings/summary/summary-file.ts')
const { listWikiPages } = await import('../knowledge/page-list.ts')
const { readPending } = await import('../summaries/pending.ts')
const { takeWork } = await import('../tasks/work-queue.ts')
const { importFromPhone } = await import('./mailbox.ts')
afterEach(() => void vi.useRealTimers())

/**
 * Has the phone send something new before each run, lets the run crash, and then imports once more without a crash, as
 * the next start of the application would. `check` then looks whether everything is there.
 */
async function crashEverywhere(
  path: string,
  sent: (run: number) => object,
  check: (id: string, run: number) => unknown,
) {
  vi.useFakeTimers({ toFake: ['Date'] })
  await gateway.say('{"summary": "We met."}', undefined, { times: 0 })
  const current = { changesLeft: 0 }
  for (let run = 0; current.changesLeft <= 0; run++) {
    // Ids contain the time in seconds, and each has to be different.
    vi.setSystemTime(Date.now() + 1000)
    const { id } = await phone<{ id: string }>('POST', path, sent(run))
    current.changesLeft = run
    await runs.current!.run(current, importFromPhone)
    await importFromPhone()
    expect(await phone('GET', '/phone/todos')).toMatchObject({ sending: 0 })
    await check(id, run)
  }
}

test('after a crash at any place, the next start completes the import of a meeting', async () => {
  await crashEverywhere(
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

/** Clips with pictures are a harder case: the same text with other pictures could also be a new page. */
const PICTURE = Buffer.from('a picture').toString('base64')

test('after a crash at any place, a clip has exactly one page', async () => {
  const text = (run: number) => `# Clip ${run}\n\nIt says what no other clip says.`
  await crashEverywhere(
    '/phone/clip',
    (run) => ({ text: text(run), photos: [PICTURE] }),
    async (_, run) => {
      const pages = await listWikiPages()
      expect(pages.filter(({ title }) => title === `Clip ${run}`)).toHaveLength(1)
      expect(takeWork('clip-saved')).toHaveLength(1)
    },
  )
})
