/*
 * Plays through two starts of the app on one fake storage, and checks that the second start has
 * the sorted list before it asks the core.
 */
import { expect, test, vi } from 'vitest'
import type { AgentHealth } from '../../src/shared/contract/bot-agents.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const agent = (id: AgentHealth['id'], state: AgentHealth['state'] = 'ready'): AgentHealth => ({
  id,
  name: id,
  found: true,
  state,
})

test('the agents are known at once after a restart, in the order in which people see them', async () => {
  // The fakes must be in place before the import, since the store reads the storage while its
  // module loads.
  installFakeStorage()
  const core = installFakeCore({ 'bot:agents': () => [agent('claude'), agent('gemini'), agent('codex')] })
  const first = await import('./known-agents.ts')
  expect(first.useAgents.getState().agents).toBeNull()
  first.followAgents()
  // The second call must change nothing: the core may be asked only once.
  first.followAgents()
  await vi.waitFor(() => expect(first.useAgents.getState().agents).not.toBeNull())
  expect(core.asked).toEqual(['bot:agents'])
  core.push('bot:agentsChanged', [agent('gemini', 'quota'), agent('codex')])

  // Drops the loaded module but not the storage, as a restart would.
  vi.resetModules()
  const { useAgents } = await import('./known-agents.ts')
  expect(useAgents.getState().agents?.map(({ id, state }) => [id, state])).toEqual([
    ['codex', 'ready'],
    ['gemini', 'quota'],
  ])
})
