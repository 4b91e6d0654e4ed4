// Starts Ombrel as an application of its own, with Electron.

import { start } from './main/app/start.ts'
import { useDesktop } from './platform/desktop.ts'
import { electronDesktop } from './platform/electron/desktop.ts'

useDesktop(electronDesktop)
// There is no `await` here, since Electron becomes ready only after this module has run to its end, and `start` waits
// for that.
void start()
