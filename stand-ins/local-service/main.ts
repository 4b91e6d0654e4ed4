import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { createScript } from '../scripting.ts'
import { type Gatekeeper, json, serve } from '../serving.ts'
import { accountRoutes } from './account.ts'
import { audioHelperRoutes } from './audio-helper.ts'
import { dictationRoutes } from './dictation.ts'
import { claimDataFolder, leaveDataFolder, ownerRoutes } from './endpoint.ts'
import { log, openLog } from './log.ts'
import { noteTakerRoutes } from './note-taker.ts'
import { activeMeeting, endRecording } from './recorder.ts'
import { bridgeStdio } from './stdio.ts'
import { toolRoutes } from './tools.ts'

/** After this time without a request, no application is running, since it would have sent one. */
const IDLE_MS = 10_000

const [program = 'ombrel-daemon', mode] = process.argv.slice(2)

if (mode === '--daemon') await runService()
else if (mode === '--mcp-stdio') await bridgeStdio()
else {
  console.error('usage: ombrel-daemon --daemon | --mcp-stdio | --version')
  process.exitCode = 2
}

async function runService(): Promise<void> {
  lookLikeTheService()
  openLog()
  const token = randomBytes(24).toString('base64url')
  const script = createScript(process.env.OMBREL_STAND_IN_SECRET)

  let askedAt = Date.now()
  // A recording continues when the application ends, and the next start of the application finds it here.
  const isNeeded = () => activeMeeting() !== null || Date.now() - askedAt < IDLE_MS

  const gatekeeper: Gatekeeper = async (request, response) => {
    askedAt = Date.now()
    const open = request.path === '/health' || request.path.startsWith('/stand-in/')
    if (!open && request.headers.authorization !== `Bearer ${token}`) {
      return json({ error: 'unauthorized', message: 'The token is wrong.' }, 401)
    }
    return script(request, response)
  }

  const routes = {
    'GET /health': () => json({ ok: true, python_ready: true }),
    ...ownerRoutes,
    ...accountRoutes,
    ...noteTakerRoutes,
    ...dictationRoutes,
    ...toolRoutes,
    ...audioHelperRoutes,
  }
  const server = await serve(routes, gatekeeper)

  function end(why: string): void {
    log(`ending: ${why}`)
    endRecording('daemon_shutdown_0s')
    leaveDataFolder()
    process.exit()
  }
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.on(signal, () => end(signal))
  await claimDataFolder(`${server.url}/mcp`, token, isNeeded, end)
  log(`listening on ${server.url}`)
}

// Other programs find the local service by its process name and its command line. Without this, both would be those of Node.
function lookLikeTheService(): void {
  process.title = `${program} --daemon`
  const name = process.env.OMBREL_DAEMON_TITLE || 'ombrel-daemon'
  if (process.platform === 'linux') writeFileSync('/proc/self/comm', name)
}
