// `npm start` builds what has changed and starts Ombrel: on a Mac as an application, elsewhere in the browser. With
// `--browser` or `--application`, the user can choose. Stand-ins replace the hosted services and the local service, unless the
// environment names real ones.

import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Readable } from 'node:stream'
import { detectAgents } from '../src/main/agents/find-agents.ts'
import { outliveTerminal } from '../src/platform/quit-on-signals.ts'
import { GATEWAY_PORT, gatewayEnvironment, startGateway } from '../stand-ins/gateway.ts'
import { takeOverService } from '../stand-ins/local-service/endpoint.ts'
import { HUB_PORT, hubEnvironment, startModelHub } from '../stand-ins/model-hub.ts'
import { notReal } from '../stand-ins/not-real.ts'
import { startToolServers, TOOLS_PORT } from '../stand-ins/tool-servers.ts'
import { build } from './build.ts'
import { DESK_COMMAND } from './desk-command.ts'

const root = join(import.meta.dirname, '..')
const inBrowser =
  process.argv.includes('--browser') ||
  (process.platform !== 'darwin' && !process.argv.includes('--application'))

/** Ombrel ends with this exit code when it wants to be restarted, for instance after the account has changed. */
const RESTART_CODE = 75

await build()
const [program, ...commandLine] = inBrowser ? [process.execPath, ...DESK_COMMAND] : [electronProgram(), '.']
const environment = {
  ...process.env,
  ...(await missingPrograms()),
  OMBREL_RESTART_CODE: String(RESTART_CODE),
}
for (const sentence of notReal(!process.env.OMBREL_AI_GATEWAY_URL)) console.log(sentence)
if (!process.env.OMBREL_DAEMON_BIN) await takeOverService(environment)
let ombrel = startOmbrel()
outliveTerminal()
// Ombrel may ask the user before it quits, so the signal is passed on, and this process ends only after Ombrel.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => ombrel.kill(signal))

function startOmbrel(): ChildProcess {
  const started = spawn(program!, [...commandLine, ...process.argv.slice(2)], {
    cwd: root,
    env: environment,
    stdio: ['inherit', inBrowser ? 'pipe' : 'inherit', 'inherit'],
  })
  if (started.stdout) showAddress(started.stdout)
  started.on('exit', (code) => {
    if (code !== RESTART_CODE) process.exit(code ?? 1)
    ombrel = startOmbrel()
  })
  return started
}

/** The path of Electron. Its package downloads the program when this is first called, and shows the progress in the terminal. */
function electronProgram(): string {
  try {
    return createRequire(import.meta.url)('electron')
  } catch {
    console.error(
      'Electron, which shows the windows of Ombrel, could not be fetched; the reason stands above.\n' +
        '`npm start -- --browser` does without it.',
    )
    process.exit(1)
  }
}

/**
 * The port that a stand-in has at each start, since Ombrel stores the addresses. If another `npm start` already uses it, any free port
 * is taken. Tests always take a free one: otherwise, the user's own Ombrel might have to do without its usual ports.
 */
function usualPort(port: number): number | undefined {
  return process.env.CI ? undefined : port
}

/** Starts the stand-ins for all programs that the environment doesn't name. Returns the variables that lead to them. */
async function missingPrograms(): Promise<Record<string, string>> {
  const environment: Record<string, string> = {}
  if (!process.env.OMBREL_AI_GATEWAY_URL) {
    const memoryFile = join(homedir(), '.ombrel', 'hosted-services.json')
    const toolsPort = usualPort(TOOLS_PORT)
    const { url: toolServersUrl } = await startToolServers(toolsPort).catch(() => startToolServers())
    const options = { memoryFile, toolServersUrl }
    const port = usualPort(GATEWAY_PORT)
    const { url } = await startGateway({ port, ...options }).catch(() => startGateway(options))
    Object.assign(environment, gatewayEnvironment(url))
  }
  if (!process.env.OMBREL_MODEL_HUB_URL) {
    const { url } = await startModelHub({ port: usualPort(HUB_PORT) }).catch(() => startModelHub())
    Object.assign(environment, hubEnvironment(url))
  }
  if (!process.env.OMBREL_DAEMON_BIN) {
    environment.OMBREL_DAEMON_BIN = join(root, 'stand-ins', 'ombrel-daemon')
    environment.OMBREL_STAND_IN_OWNER = String(process.pid)
    environment.OMBREL_LEAVE_APPS = '1'
    if (!process.env.OMBREL_RESOURCES) {
      environment.OMBREL_RESOURCES = join(root, 'stand-ins', 'resources')
      // The stand-in for the Google tool can't use the sign-in of the real one.
      environment.GOOGLE_WORKSPACE_CLI_CONFIG_DIR_STOCK = join(homedir(), '.ombrel', 'stand-in', 'gws')
    }
  }
  if (process.env.OMBREL_RESOURCES) {
    // The real tool signs in at Google itself, and not at the gateway's stand-in for it.
    environment.OMBREL_GOOGLE_URL = process.env.OMBREL_GOOGLE_URL ?? ''
  }
  if (!process.env.OMBREL_AGENTS && !(await detectAgents()).some(({ found }) => found)) {
    environment.OMBREL_AGENTS = join(root, 'stand-ins', 'agents', 'bin')
    // The stand-ins can't write summaries.
    environment.OMBREL_FINALIZE_NO_CLI = '1'
  }
  return environment
}

/** Shows the line with the address, and opens it in the browser. All other output of Ombrel is also in its log. */
function showAddress(output: Readable): void {
  let shownOrigin = ''
  createInterface(output).on('line', (line) => {
    const [, link] = /^Ombrel is running at (\S+)/.exec(line) ?? []
    if (!link) return
    console.log(line)
    const { origin } = new URL(link)
    // After a restart at the same address, the page that is still open connects again by itself.
    if (origin !== shownOrigin) showInBrowser(link)
    shownOrigin = origin
  })
}

/** Opens the link in the browser. It is passed in a private file, since all users of the machine can read command lines. */
function showInBrowser(link: string): void {
  const opener =
    process.platform === 'darwin' ? 'open' : process.platform === 'win32' ? 'explorer' : 'xdg-open'
  const hasDisplay = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
  if (!hasDisplay || process.env.CI) return
  const folder = mkdtempSync(join(tmpdir(), 'ombrel-'))
  const page = join(folder, 'ombrel.html')
  writeFileSync(page, `<!doctype html><meta http-equiv="refresh" content="0; url=${link}">`, { mode: 0o600 })
  spawn(opener, [page], { stdio: 'ignore', detached: true })
    .on('error', () => {})
    .unref()
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
}
