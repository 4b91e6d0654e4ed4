import { rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { connectionsChanged } from '../account/connect-flow.ts'
import { flushSoon } from '../foundation/atomic-write.ts'
import { bundledClientFolder, hasToken, ownClientFolder, TOKEN_FILES } from './client-file.ts'
import { gwsConfigDir, readMeta, writeMeta } from './google-account.ts'
import { runGws } from './gws-tool.ts'
import { resetGoogleSetup, setGoogleSetup } from './setup-progress.ts'
import { forgetLogin } from './sign-in.ts'

const LOGOUT_TIMEOUT_MS = 10_000

/** Signs out of Google. With `wipe`, the user's own client is forgotten too. */
export async function disconnectGoogle(wipe = false): Promise<void> {
  forgetLogin()
  const folders = [gwsConfigDir(), ownClientFolder(), bundledClientFolder()]
  // Google is told, if it can be reached. The sign-in is deleted here in any case.
  const signedIn = folders.filter((folder) => hasToken(folder))
  await Promise.all(
    signedIn.map((folder) => runGws(['auth', 'logout'], { timeoutMs: LOGOUT_TIMEOUT_MS, folder })),
  )
  // The user may have begun to sign in again meanwhile, which would be lost with the files.
  forgetLogin()
  if (wipe) {
    rmSync(gwsConfigDir(), { recursive: true, force: true })
    resetGoogleSetup()
  } else {
    for (const folder of folders) {
      for (const name of TOKEN_FILES) rmSync(join(folder, name), { force: true })
    }
    writeMeta({ clientSource: readMeta().clientSource })
    setGoogleSetup({ login: false, verify: false })
  }
  for (const folder of [...folders, dirname(gwsConfigDir())]) flushSoon(folder)
  connectionsChanged.emit()
}
