// Ombrel on the desk: its windows in one page of the browser.

import packageJson from '../package.json' with { type: 'json' }
import { createDesk } from './platform/desk/desk.ts'
import { useDesktop } from './platform/desktop.ts'

const desk = createDesk({ version: packageJson.version, ownsProcess: true })
useDesktop(desk)
void open()

async function open(): Promise<void> {
  if (!desk.application.takeSingleInstanceLock()) desk.application.exit(0)
  // Written past the log: the link holds the key to everything.
  process.stdout.write(`Ombrel is running at ${await desk.listen()}\n`)
  // The browser is on its way while the rest arrives; nothing is answered before all of it has started.
  const { start } = await import('./main/app/start.ts')
  await start()
}
