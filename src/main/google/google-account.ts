// What Ombrel remembers about the Google account that is connected, in the folder that the Google tool also uses. Each account of
// Ombrel has its own.

import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { type GoogleService, isGoogleService } from '../../shared/google-services.ts'
import { filledTexts, onlyText } from '../../shared/untrusted.ts'
import { activeSpace } from '../account/account-space.ts'
import { spaceDir } from '../account/space-links.ts'
import { stateFile } from '../foundation/state-file.ts'

export interface GwsMeta {
  /** Whose client the user wants to sign in with. */
  clientSource?: 'bundled' | 'own'
  email?: string
  /** The services that the last sign-in asked for. */
  services?: GoogleService[]
  connectedAt?: string
  /** When Google was found to have let the sign-in expire. */
  expiries?: string[]
}

const account = stateFile<GwsMeta>(
  () => join(gwsConfigDir(), 'ombrel.json'),
  ({ clientSource, email, services, connectedAt, expiries }) => ({
    clientSource: clientSource === 'own' || clientSource === 'bundled' ? clientSource : undefined,
    email: onlyText(email),
    services: Array.isArray(services) ? services.filter(isGoogleService) : undefined,
    connectedAt: onlyText(connectedAt),
    expiries: Array.isArray(expiries) ? filledTexts(expiries) : undefined,
  }),
  0o600,
)

export function gwsConfigDir(): string {
  return join(spaceDir(activeSpace()), 'gws')
}

/** Creates a folder that other users of the machine can't open. */
export function makePrivateFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
}

export function readMeta(): GwsMeta {
  return account.read()
}

/** Returns what identifies the connected account: its address, which isn't always known, and the sign-in, which may be renewed. */
export function marksOfAccount(): string[] {
  const { email, connectedAt } = readMeta()
  return [email?.toLowerCase(), connectedAt].filter((mark) => mark !== undefined)
}

export function writeMeta(meta: GwsMeta): void {
  makePrivateFolder(gwsConfigDir())
  account.write(meta)
}
