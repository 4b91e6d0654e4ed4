import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { deleteMemory, saveMemory } from '../change-memories.ts'
import { recordEvidence } from '../evidence.ts'
import { loadMemories } from '../memories.ts'
import { readProfile, writeProfileText } from '../profile.ts'
import { listTidiedAway } from '../tidied-away.ts'
import { forgetDictation, forgetMeeting } from './forget-learnt.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })

const ID = '2026-12-01/10-00-00_sync'
const source = `meeting: Sync · 2026-12-01 · ${ID}`

test('what only a deleted meeting has told is forgotten, and what the user or others have said stays', async () => {
  const told = {
    'moves-house': source,
    'likes-tea': source,
    'runs-ops': source,
    resigns: source,
    sails: `${source}-2`,
  }
  for (const [name, from] of Object.entries(told))
    await saveMemory({ name, description: name, body: name, source: from, by: 'meeting' })
  await saveMemory({ name: 'likes-tea', description: 'Likes it black', source, by: 'user' })
  writeData('memory/runs-ops.md', readData('memory/runs-ops.md').replace(/runs-ops\s*$/, 'Runs all of it\n'))
  recordEvidence('resigns')
  writeProfileText('Moves house', Date.now() - 1)
  expect(readProfile()).not.toBeNull()

  await forgetMeeting(ID)
  const names = (await loadMemories()).map(({ name }) => name)
  expect(names.sort()).toEqual(['likes-tea', 'resigns', 'runs-ops', 'sails'])
  expect(readData('memory/.forgotten.json')).not.toContain('house')
  expect(readProfile()).toBeNull()
  // Somebody may say it again.
  expect(await saveMemory({ name: 'moves-house', body: 'moves-house', by: 'meeting' })).not.toBeNull()
})

test('a memory from a dictation goes with the one that says all of it', async () => {
  for (const body of ['Likes green tea', '**09:46** — I do like green tea.', 'Likes the blue boat'])
    await saveMemory({ name: `m ${body}`, body, source: 'dictation', by: 'gardener' })
  await forgetDictation({
    ts: Date.parse('2026-12-01T09:46'),
    result: 'I do like green tea. Ann likes the boat.',
  })
  expect((await loadMemories()).map(({ body }) => body)).toEqual(['Likes the blue boat'])
})

test('a memory that a model has reworded at night goes with the dictation that tells it', async () => {
  const result =
    'I always order the seeds from Blenk on the first Monday, because Bruno brings them in his van.'
  const told = [
    'Orders seeds from Blenk on the first Monday of each month; Bruno delivers them.',
    '每月第一个周一订种子。',
  ]
  const others = ['Orders seeds from Marlow on the first Monday.', 'Bruno has two children.']
  for (const [at, body] of [...told, ...others].entries())
    await saveMemory({ name: `memory-${at}`, body, source: 'gardener', by: 'gardener' })
  await forgetDictation({ ts: 0, result })
  await forgetDictation({ ts: 0, result: '我每个月第一个周一都会订种子，布鲁诺开车送来。' })
  expect((await loadMemories()).map(({ body }) => body).sort()).toEqual(others.sort())
})

test('what a deleted meeting has added to the memory of another one goes', async () => {
  vi.useFakeTimers({ now: Date.now() + 1000, toFake: ['Date'] })
  const pump = { name: 'pump', description: 'Sara wants a pump', type: 'person', by: 'meeting' } as const
  await saveMemory({ ...pump, body: 'Sara wants a pump.', source: `${source}-2` })
  vi.setSystemTime(Date.now() + 1000)
  await saveMemory({ ...pump, body: 'Sara wants a pump. It is to be quiet.', source: `${source}-2` })
  writeData('memory/.meetings.json', { [ID]: { at: Date.now() + 500, names: ['pump'] } })
  vi.useRealTimers()
  await forgetMeeting(ID)
  expect((await loadMemories()).map(({ body }) => body)).toEqual(['Sara wants a pump.'])
})

test.each([
  ['into which others were joined', 'resigns', 'sails'],
  ['that was joined with another', 'sails', 'resigns'],
])('a memory %s at night leaves them as they were', async (_, base, joined) => {
  const sources = { resigns: source, sails: `${source}-2` }
  for (const name of [base, joined]) {
    const from = sources[name as keyof typeof sources]
    await saveMemory({ name, description: `Ann ${name}`, body: `Ann ${name}.`, source: from, by: 'meeting' })
  }
  const before = readData('memory/sails.md')
  const body = `Ann ${joined}.\n\nAnn ${base}.\n(2026-12-01)`
  await saveMemory({ ...(await loadMemories()).find(({ name }) => name === base)!, body, by: 'gardener' })
  await deleteMemory(joined, 'gardener')

  await forgetMeeting(ID)
  expect((await loadMemories()).map(({ name }) => name)).toEqual(['sails'])
  expect(readData('memory/sails.md')).toBe(before)
  expect(listTidiedAway()).toEqual([])
})
