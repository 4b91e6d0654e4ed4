// Ombrel on the desk, which shows all of its windows in one browser page.

import packageJson from '../package.json' with { type: 'json' }
import { createDesk } from './platform/desk/desk.ts'
import { runningLink } from './platform/desk/server/desk-place.ts'
import { useDesktop } from './platform/desktop.ts'
import { inTime } from './shared/in-time.ts'

/** The start waits no longer than this for the first page, since the user may not open a browser at all. */
const FIRST_PAGE_MS = 300

const desk = createDesk({ version: packageJson.version, ownsProcess: true })
useDesktop(desk)
void open()

async function open(): Promise<void> {
  if (!desk.application.takeSingleInstanceLock()) {
    // Ombrel is already running, but its page may have been closed, so the link is shown again.
    const link = await runningLink()
    if (link) tell(link)
    desk.application.exit(0)
  }
  tell(await desk.listen())
  const { openData } = await import('./main/app/open-data.ts')
  openData()
  // The browser can draw the main window while the rest of the core is loading. The page asks for nothing before it has
  // run, and between the end of this wait and the registration of all handlers no request is received.
  const { createMainWindow } = await import('./main/windows/main-window.ts')
  const { resolveUiLanguage } = await import('./main/foundation/settings.ts')
  desk.speak(resolveUiLanguage)
  createMainWindow()
  await inTime(FIRST_PAGE_MS, desk.firstPage)
  const { start } = await import('./main/app/start.ts')
  await start()
  const { whatGoesOn } = await import('./main/app/quit.ts')
  desk.sayAtEnd(whatGoesOn)
}

/** Prints the link without logging it, since it gives access to everything. */
function tell(link: string): void {
  process.stdout.write(`Ombrel is running at ${link}\n`)
}
