import { existsSync } from 'node:fs'
import { dataPath } from '../../foundation/data-folder.ts'
import { describeAgent, installedText, replaceAgent, userId } from './launch-agent.ts'
import { runCommand } from './system-command.ts'

const LABEL = 'app.ombrel.ombrel.tray'
const INSTALLED_APPLICATION = '/Applications/Ombrel.app'

/**
 * Makes launchd keep the menu-bar agent running, which shows Ombrel's icon there. launchd restarts it after a crash,
 * but not after its own "Quit", which removes it from launchd.
 */
export function ensureMenuBarAgent(): void {
  const uid = userId()
  const program = dataPath('bin', 'ombrel-tray')
  if (process.platform !== 'darwin' || !uid) return
  if (!existsSync(program) || !existsSync(INSTALLED_APPLICATION)) return

  const agent = describeAgent({
    label: LABEL,
    programArguments: [program],
    throttleSeconds: 10,
    logName: 'tray-launchd.log',
  })
  if (installedText(agent) === agent.text) {
    runCommand('launchctl', 'bootstrap', `gui/${uid}`, agent.file)
    return
  }
  const { status } = replaceAgent(agent, uid)
  if (status !== 0) runCommand('launchctl', 'kickstart', '-k', `gui/${uid}/${LABEL}`)
  console.log('[backend] tray LaunchAgent installed')
}

export function stopMenuBarAgent(): void {
  if (process.platform !== 'darwin') return
  const uid = userId()
  if (uid) runCommand('launchctl', 'bootout', `gui/${uid}/${LABEL}`)
  runCommand('pkill', '-x', 'ombrel-tray')
}
