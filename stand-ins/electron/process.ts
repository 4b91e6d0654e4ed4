// Loaded before the application, which then finds itself in Electron's main process on a Mac.

import { once } from 'node:events'
import { registerHooks } from 'node:module'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { isMainThread } from 'node:worker_threads'

// Threads run the application's own scripts, and load native libraries of the real machine.
if (isMainThread) {
  const { app } = await import('./application.ts')
  const { mac, socket } = await import('./connection.ts')
  // From now on the Mac gets what it is told at once, also from an application that ends in the same moment.
  await once(socket, 'connect')

  Object.defineProperties(process, {
    platform: { value: 'darwin' },
    type: { value: 'browser' },
    resourcesPath: { value: join(import.meta.dirname, 'Resources') },
  })
  const url = pathToFileURL(join(import.meta.dirname, 'module.ts')).href
  registerHooks({
    resolve: (name, context, next) =>
      name === 'electron' ? { url, format: 'module-typescript', shortCircuit: true } : next(name, context),
  })

  app.once('ready', () => listenToSignals(app.quit))
  process.on('uncaughtException', (error) => void mac('fault', `Nobody caught ${error.stack}`))
  process.on('unhandledRejection', (error) => {
    void mac('fault', `Nobody caught the rejection ${error instanceof Error ? error.stack : error}`)
  })
  // Without the test nobody needs the application.
  socket.on('close', () => process.exit(1))
}

/**
 * Of all who listen to a signal, the last one alone hears it: Electron from shortly before it is ready, until the
 * application listens again. Electron asks the application at the first signal, and ends at the next.
 */
function listenToSignals(quit: () => void): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.removeAllListeners(signal)
    process.once(signal, quit)
  }
  // Node ends the process at a signal to which nobody listens, so the new listener has to be there first.
  process.on('newListener', (event) => queueMicrotask(() => process.off(event, quit)))
}
