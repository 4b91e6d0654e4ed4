import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tellAgent } from '../../../../stand-ins/testing.ts'
import { agentTurn, siteFolder, useAgents } from '../../../testing/agent-turn.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../../testing/local-programs.ts'
import { conversation } from '../../chat/conversation.ts'
import * as changes from '../../workspaces/apply-changes.ts'
import { adoptRun } from './adopt-run.ts'
import { runTogetherOrSplit } from './team/together-or-split.ts'

vi.mock('../../workspaces/apply-changes.ts', { spy: true })
useFreshHome()
useLocalPrograms()
useAgents()
useBareDesktop({ windows: { all: () => [] } })

test('when a file can’t be taken over, the folder stays as it was, and the copy can be adopted later', async () => {
  tellAgent('codex', { script: 'echo two > a.txt; echo new > b.txt' })
  const steps = [{ id: 'a', agent: 'codex' as const, task: 'Fix it', after: [] }]
  await runTogetherOrSplit(agentTurn(), { mode: 'together', steps })
  const run = async () => (await conversation()).rows[0]!.run!
  const { id, copy } = await run()

  const { adoptChanges } = changes
  vi.mocked(adoptChanges).mockImplementationOnce(async (...args) => {
    await adoptChanges(...args)
    return { applied: 1, failed: 1 }
  })
  expect(await adoptRun(id)).toEqual({ applied: 0, failed: 1 })
  expect(readdirSync(siteFolder())).toEqual(['a.txt'])
  expect(readFileSync(join(siteFolder(), 'a.txt'), 'utf8')).toBe('one')
  expect([(await run()).copy, existsSync(copy!.path)]).toEqual([copy, true])
  expect(await adoptRun(id)).toEqual({ applied: 2, failed: 0 })
})
