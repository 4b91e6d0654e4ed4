import * as fs from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { STAND_IN_RESOURCES } from '../../../stand-ins/testing.ts'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { takeBundledClient } from './change-client.ts'
import { useBundledClient, useOwnClient } from './client-choice.ts'
import { clientFolder, readBundledClient, saveClient, secretIsBundled } from './client-file.ts'
import { gwsConfigDir, readMeta, writeMeta } from './google-account.ts'
import { resumeSetup } from './setup/setup-actions.ts'
import { workspaceStatus } from './workspace-status.ts'

/** How many files Ombrel still moves or deletes before it is killed. */
let left = Infinity

vi.mock('node:fs', async (load) => {
  const real = await load<typeof fs>()
  const untilKilled =
    <Given extends unknown[]>(change: (...given: Given) => void) =>
    (...given: Given) => {
      if (left-- <= 0) throw new Error('killed')
      change(...given)
    }
  return { ...real, renameSync: untilKilled(real.renameSync), rmSync: untilKilled(real.rmSync) }
})

useFreshHome()
beforeEach(() => {
  useDesktop(createDesk())
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
})

const OWN = { client_id: '77-own.apps.googleusercontent.com', client_secret: 'own', project_id: '' }

function signIn(folder: string, email: string) {
  fs.writeFileSync(join(folder, 'credentials.enc'), email)
  fs.writeFileSync(join(folder, 'key'), email)
}

/** The account of the sign-in in use, if all its files belong together. */
function accountInUse() {
  const [token, key] = ['credentials.enc', 'key'].map((name) =>
    fs.readFileSync(join(gwsConfigDir(), name), 'utf8'),
  )
  return token === key && { account: token, isBundled: secretIsBundled() }
}

test.each(Array.from({ length: 24 }, (_, moves) => moves))(
  'no sign-in is lost when Ombrel is killed while it changes the client: after %i moves',
  (moves) => {
    saveClient(OWN)
    writeMeta({ clientSource: 'own', email: 'own', connectedAt: '2027-01-01' })
    signIn(gwsConfigDir(), 'own')
    const killedIn = (change: () => void) => {
      left = moves
      try {
        change()
      } catch {}
      // A start doesn't fail when the files still can't be moved, such as on a full disk.
      resumeSetup()
      left = Infinity
      resumeSetup()
    }

    // Ombrel's client has no sign-in yet, and comes into use with the first.
    killedIn(useBundledClient)
    expect(accountInUse()).toEqual({ account: 'own', isBundled: false })
    useBundledClient()
    expect(accountInUse()).toEqual({ account: 'own', isBundled: false })
    signIn(clientFolder(), 'bundled')
    killedIn(takeBundledClient)
    expect([
      { account: 'own', isBundled: false },
      { account: 'bundled', isBundled: true },
    ]).toContainEqual(accountInUse())
    takeBundledClient()
    expect(accountInUse()).toEqual({ account: 'bundled', isBundled: true })
    writeMeta({ ...readMeta(), email: 'bundled', connectedAt: '2027-01-02' })

    killedIn(useOwnClient)
    expect(workspaceStatus().signedIn).toBe(true)
    expect(accountInUse()).toEqual({ account: readMeta().email, isBundled: readMeta().email === 'bundled' })
    killedIn(useBundledClient)
    expect(accountInUse()).toEqual({ account: readMeta().email, isBundled: readMeta().email === 'bundled' })
    useOwnClient()
    expect(accountInUse()).toEqual({ account: 'own', isBundled: false })
    useBundledClient()
    expect(accountInUse()).toEqual({ account: 'bundled', isBundled: true })
    expect(readBundledClient()).not.toBeNull()
  },
)
