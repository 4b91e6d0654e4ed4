import { spawn } from 'node:child_process'
import { statSync } from 'node:fs'
import { dataPath } from '../../foundation/data-folder.ts'

/** Returns the path of the local service's executable. */
export function serviceBinaryPath(): string {
  return process.env.OMBREL_DAEMON_BIN || dataPath('bin', 'ombrel-daemon')
}

/** The name of Ombrel's own tool server in the settings of AI applications. */
export const OWN_SERVER = 'ombrel'

/** Returns how an AI application starts Ombrel's own tool server. */
export function ownServerEntry(): { command: string; args: string[] } {
  return { command: serviceBinaryPath(), args: ['--mcp-stdio'] }
}

/**
 * Returns whether the installed local service is used, which launchd runs on macOS. If the environment names another
 * executable, Ombrel alone runs that one.
 */
export function isInstalledService(): boolean {
  return !process.env.OMBREL_DAEMON_BIN
}

/** Returns when the executable was written, in epoch milliseconds; null when there is none. */
export function serviceBinaryTime(): number | null {
  const file = statSync(serviceBinaryPath(), { throwIfNoEntry: false })
  return file?.isFile() ? file.mtimeMs : null
}

/**
 * Returns whether a process is the local service, judged by its command line. The system reuses process ids, so the id
 * alone doesn't tell.
 */
export function isServiceCommand(commandLine: string): boolean {
  return commandLine.includes(isInstalledService() ? 'ombrel-daemon' : serviceBinaryPath())
}

/**
 * Starts the local service as a process that outlives this one. Errors that the system reports later are passed to
 * `failed`.
 */
export function spawnService(failed: (error: Error) => void): void {
  const service = spawn(serviceBinaryPath(), ['--daemon'], { detached: true, stdio: 'ignore' })
  service.on('error', failed)
  service.unref()
}
