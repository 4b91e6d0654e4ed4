import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { launchdRefuses, systemCalls, useLaunchd } from '../../../testing/launchd.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { ensureMenuBarAgent, stopMenuBarAgent } from './menu-bar-agent.ts'

const mac = vi.hoisted(() => ({ hasApplication: false }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const existsSync: typeof fs.existsSync = (path) =>
    path === '/Applications/Ombrel.app' ? mac.hasApplication : fs.existsSync(path)
  return { ...fs, existsSync }
})

useFreshHome()
useLaunchd()

test('the menu-bar agent runs only for an installed application', () => {
  writeProgram(dataPath('bin', 'ombrel-tray'), '')
  ensureMenuBarAgent()
  expect(systemCalls()).toEqual([])

  mac.hasApplication = true
  launchdRefuses()
  ensureMenuBarAgent()
  const bootstrap = 'launchctl bootstrap gui/501 ~/Library/LaunchAgents/app.ombrel.ombrel.tray.plist'
  expect(systemCalls()).toEqual([
    'launchctl bootout gui/501/app.ombrel.ombrel.tray',
    'launchctl bootout user/501/app.ombrel.ombrel.tray',
    bootstrap,
    'launchctl kickstart -k gui/501/app.ombrel.ombrel.tray',
  ])
  ensureMenuBarAgent()
  expect(systemCalls()).toEqual([bootstrap])

  stopMenuBarAgent()
  expect(systemCalls()).toEqual(['launchctl bootout gui/501/app.ombrel.ombrel.tray', 'pkill -x ombrel-tray'])
})
