// Is loaded before the application, and makes it believe that it runs in Electron's main process on a Mac.

import { once } from 'node:events'
import { registerHooks } from 'node:module'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { isMainThread } from 'node:worker_threads'

// This isn't done in threads, since they may load native libraries, which have to fit the real machine.
if (isMainThread) {
  const { app } = await import('./application.ts')
  const { mac, socket } = await import('./connection.ts')
  // The application must not start before the connection is open. Otherwise, messages are lost if it ends soon.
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
  // If the connection closes, the test has ended, and the application has to end too.
  socket.on('close', () => process.exit(1))
}

/**
 * Handles signals as Electron does: only the last listener of a signal is called. Electron adds its own shortly before it is
 * ready. It asks the application to quit at the first signal, and ends it at the next. A listener that the application adds
 * later replaces this one.
 */
function listenToSignals(quit: () => void): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.removeAllListeners(signal)
    process.once(signal, quit)
  }
  // The old listener is removed after the new one was added. Without any, a signal would end the process.
  process.on('newListener', (event) => queueMicrotask(() => process.off(event, quit)))
}
