/*
 * Runs the service or the stdio bridge, depending on the mode in the arguments. The service makes
 * a random token, puts its routes behind a gatekeeper that checks it, and passes its address and
 * token to `claimDataFolder`. Signals end it through the same function that `claimDataFolder`
 * receives.
 */
import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { createScript } from '../scripting.ts'
import { type Gatekeeper, json, serve } from '../serving.ts'
import { accountRoutes } from './account.ts'
import { audioHelperRoutes } from './audio-helper.ts'
import { dictationRoutes } from './dictation.ts'
import { claimDataFolder, leaveDataFolder } from './endpoint.ts'
import { log, openLog } from './log.ts'
import { noteTakerRoutes } from './note-taker.ts'
import { activeMeeting, endRecording } from './recorder.ts'
import { bridgeStdio } from './stdio.ts'
import { toolRoutes } from './tools.ts'

/** An application that runs asks more often. */
const IDLE_MS = 10_000

/**
 * The program's name comes before the mode. A lone "--daemon" would be taken for the name and lead
 * to the usage text.
 */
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
  // A recording outlives the application, and the next start of it finds this service.
  const isNeeded = () => activeMeeting() !== null || Date.now() - askedAt < IDLE_MS

  const gatekeeper: Gatekeeper = async (request, response) => {
    // Refused requests count as asking too, since the time is noted before the token is checked.
    askedAt = Date.now()
    const open = request.path === '/health' || request.path.startsWith('/stand-in/')
    if (!open && request.headers.authorization !== `Bearer ${token}`) {
      return json({ error: 'unauthorized', message: 'The token is wrong.' }, 401)
    }
    return script(request, response)
  }

  const routes = {
    'GET /health': () => json({ ok: true, python_ready: true }),
    ...accountRoutes,
    ...noteTakerRoutes,
    ...dictationRoutes,
    ...toolRoutes,
    ...audioHelperRoutes,
  }
  const server = await serve(routes, gatekeeper)

  // `process.exit` stops everything at once, so the recording and the data folder are dealt with
  // before it.
  function end(why: string): void {
    log(`ending: ${why}`)
    endRecording('daemon_shutdown_0s')
    leaveDataFolder()
    process.exit()
  }
  for (const signal of ['SIGTERM', 'SIGINT'] as const) process.on(signal, () => end(signal))
  // This has to follow `serve`, which provides the address.
  await claimDataFolder(`${server.url}/mcp`, token, isNeeded, end)
  log(`listening on ${server.url}`)
}

// Other programs find the service by its name and check it by its command line; both would say "node".
function lookLikeTheService(): void {
  process.title = `${program} --daemon`
  const name = process.env.OMBREL_DAEMON_TITLE || 'ombrel-daemon'
  // Written after the title, because setting the title on Linux can change this name as well.
  if (process.platform === 'linux') writeFileSync('/proc/self/comm', name)
}
