// Ombrel on the desk: its windows in one page of the browser.

import { join } from 'node:path'
import packageJson from '../package.json' with { type: 'json' }
import { start } from './main/app/start.ts'
import { createDesk } from './platform/desk/desk.ts'
import { useDesktop } from './platform/desktop.ts'

const applicationFolder = process.cwd()

const desk = createDesk({
  version: packageJson.version,
  applicationFolder,
  resourcesFolder: process.env.OMBREL_RESOURCES || join(applicationFolder, 'resources'),
  ownsProcess: true,
})
useDesktop(desk)
await start()
// Written past the log: the link holds the key to everything.
process.stdout.write(`Ombrel is running at ${await desk.listen()}\n`)
