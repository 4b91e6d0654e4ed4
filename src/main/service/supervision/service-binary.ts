import { spawn } from 'node:child_process'
import { statSync } from 'node:fs'
import { dataPath } from '../../foundation/data-folder.ts'

/** The local service's executable. */
export function serviceBinaryPath(): string {
  return process.env.OMBREL_DAEMON_BIN || dataPath('bin', 'ombrel-daemon')
}

/** Under this name Ombrel's own tools stand in the settings of AI applications. */
export const OWN_SERVER = 'ombrel'

/** How an AI application starts Ombrel's own tool server. */
export function ownServerEntry(): { command: string; args: string[] } {
  return { command: serviceBinaryPath(), args: ['--mcp-stdio'] }
}

/** The installed service is launchd's on macOS; an executable of somebody's choice is only this application's. */
export function isInstalledService(): boolean {
  return !process.env.OMBREL_DAEMON_BIN
}

/** When the executable was written, in epoch milliseconds; null when there is none. */
export function serviceBinaryTime(): number | null {
  const file = statSync(serviceBinaryPath(), { throwIfNoEntry: false })
  return file?.isFile() ? file.mtimeMs : null
}

/** Process ids are used again: a command line tells whether one is still the service's. */
export function isServiceCommand(commandLine: string): boolean {
  return commandLine.includes(isInstalledService() ? 'ombrel-daemon' : serviceBinaryPath())
}

/** Starts the service so that it outlives this process. What the system refuses only later is told to `failed`. */
export function spawnService(failed: (error: Error) => void): void {
  const service = spawn(serviceBinaryPath(), ['--daemon'], { detached: true, stdio: 'ignore' })
  service.on('error', failed)
  service.unref()
}
