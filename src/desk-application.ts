// Ombrel on the desk: its windows in one page of the browser.

import { setTimeout as wait } from 'node:timers/promises'
import packageJson from '../package.json' with { type: 'json' }
import { createDesk } from './platform/desk/desk.ts'
import { runningLink } from './platform/desk/server/desk-place.ts'
import { useDesktop } from './platform/desktop.ts'

/** Who only wants the recorder and the keys has no browser here. */
const FIRST_PAGE_MS = 300

const desk = createDesk({ version: packageJson.version, ownsProcess: true })
useDesktop(desk)
void open()

async function open(): Promise<void> {
  if (!desk.application.takeSingleInstanceLock()) {
    // Whoever starts it once more may have closed its page.
    const link = await runningLink()
    if (link) tell(link)
    desk.application.exit(0)
  }
  tell(await desk.listen())
  const { openData } = await import('./main/app/open-data.ts')
  openData()
  // The browser can draw the main window while the rest of the core arrives. Its page asks for nothing before it has
  // run, and no request is heard between the end of this wait and the handlers of all.
  const { createMainWindow } = await import('./main/windows/main-window.ts')
  createMainWindow()
  await Promise.race([desk.firstPage, wait(FIRST_PAGE_MS)])
  const { start } = await import('./main/app/start.ts')
  await start()
}

/** Written past the log: the link holds the key to everything. */
function tell(link: string): void {
  process.stdout.write(`Ombrel is running at ${link}\n`)
}
