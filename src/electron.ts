// Starts Ombrel as an application of its own, with Electron.

import { start } from './main/app/start.ts'
import { openSitePage } from './main/foundation/network/links.ts'
import { resolveUiLanguage } from './main/foundation/settings.ts'
import { useDesktop } from './platform/desktop.ts'
import { electronDesktop } from './platform/electron/desktop.ts'
import { showMenuBar } from './platform/electron/menus.ts'

useDesktop(electronDesktop)
// There is no `await` here, since Electron becomes ready only after this module has run to its end, and `start` waits
// for that.
void start()
void showMenuBar({ language: resolveUiLanguage, openHelp: () => openSitePage('/help') })
