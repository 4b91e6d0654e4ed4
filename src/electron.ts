// Ombrel as an application of its own.

import { start } from './main/app/start.ts'
import { useDesktop } from './platform/desktop.ts'
import { electronDesktop } from './platform/electron/desktop.ts'

useDesktop(electronDesktop)
// Not awaited here: Electron becomes ready only after this module has run to its end, and the start waits for that.
void start()
