// Which client Ombrel signs in to Google with: its own, a client that the user imports, or one with which the user has already
// signed in on this machine.

import { chmodSync, copyFileSync, existsSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { ClientImport } from '../../shared/contract/google.ts'
import { type Texts, textIn } from '../../shared/interface-language.ts'
import { errMsg } from '../../shared/text.ts'
import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { connectionsChanged } from '../account/connect-flow.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { takeBundledClient, takeOwnClient } from './change-client.ts'
import {
  bundledClientFolder,
  clientWaits,
  deleteClient,
  hasClientSecret,
  hasToken,
  isClient,
  ownClientChosen,
  ownClientFolder,
  readBundledClient,
  readClient,
  saveClient,
  secretIsBundled,
} from './client-file.ts'
import { NO_CLIENT, NO_JSON, WEB_CLIENT } from './failure-texts.ts'
import { gwsConfigDir, makePrivateFolder, readMeta, writeMeta } from './google-account.ts'
import { BUNDLED_SERVICES, normaliseServices } from './service-scopes.ts'
import { setGoogleSetup } from './setup-progress.ts'
import { cancelLogin } from './sign-in.ts'

const DEFAULTS = { redirect_uris: ['http://localhost'], project_id: '' }
/**
 * The addresses in the file don't count. Any web page can put such a file among the downloads, and the tool would send it the code that
 * opens the user's account.
 */
const ADDRESSES = {
  auth_uri: 'https://accounts.google.com/o/oauth2/auth',
  token_uri: 'https://oauth2.googleapis.com/token',
  auth_provider_x509_cert_url: 'https://www.googleapis.com/oauth2/v1/certs',
}

const ID_SHOWN = 12

const refuse = (why: Texts): ClientImport => ({ ok: false, error: textIn(resolveUiLanguage(), why) })

/** Imports the client from the file that the user has downloaded from Google. */
export function importClientSecret(json: string): ClientImport {
  const given = parsedJson(json)
  if (given === undefined) return refuse(NO_JSON)
  if (isRecord(given) && 'web' in given) return refuse(WEB_CLIENT)
  const client = isRecord(given) && 'installed' in given ? given.installed : given
  if (!isClient(client) || !client.client_secret) return refuse(NO_CLIENT)

  cancelLogin()
  // A sign-in with Ombrel's client goes on working until the user has signed in with the new one.
  const waits = secretIsBundled() && hasToken()
  saveClient({ ...DEFAULTS, ...client, ...ADDRESSES }, waits ? ownClientFolder() : gwsConfigDir())
  writeMeta({ ...readMeta(), clientSource: 'own' })
  setGoogleSetup(waits ? { client: true, login: false, verify: false } : { client: true })
  connectionsChanged.emit()
  return { ok: true, clientIdTail: `${client.client_id.slice(0, ID_SHOWN)}…` }
}

/**
 * Lets the user sign in with Ombrel's client. An earlier sign-in with their own goes on working until then, and that client is kept for
 * later. Returns false when this build has no client.
 */
export function useBundledClient(): boolean {
  const client = readBundledClient()
  if (!client) return false
  cancelLogin()
  if (!secretIsBundled()) {
    const hadSignedIn = hasToken(bundledClientFolder())
    if (!hadSignedIn) saveClient(client, readClient() ? bundledClientFolder() : gwsConfigDir())
    if (hadSignedIn || (!secretIsBundled() && !hasToken())) takeBundledClient()
  }
  writeMeta({ ...readMeta(), clientSource: 'bundled' })
  const signedIn = hasToken() && !clientWaits() ? {} : { login: false, verify: false }
  setGoogleSetup({ project: true, consent: true, client: true, services: BUNDLED_SERVICES, ...signedIn })
  console.log('[gws] using the bundled Ombrel client')
  connectionsChanged.emit()
  return true
}

/**
 * Lets the user sign in with a client of their own. An earlier sign-in with Ombrel's client goes on working until then.
 */
export function useOwnClient(): void {
  const isInUse = hasClientSecret() && !secretIsBundled()
  if (isInUse && ownClientChosen()) return
  cancelLogin()
  const imported = isInUse || readClient(ownClientFolder()) !== null
  if (!isInUse) {
    if (hasToken(ownClientFolder()) || (imported && !hasToken())) takeOwnClient()
    else if (!hasToken()) deleteClient()
  }
  writeMeta({ ...readMeta(), clientSource: 'own' })
  const signedIn = hasToken() && !secretIsBundled()
  setGoogleSetup({ project: imported, consent: imported, client: imported, login: signedIn, verify: false })
  console.log('[gws] using a client of the user')
  connectionsChanged.emit()
}

/**
 * Takes over the sign-in that the tool already has on this machine. Returns false when there is none, or when Ombrel has a client.
 */
export function adoptStockConfig(): boolean {
  if (hasClientSecret()) return false
  const stock = process.env.GOOGLE_WORKSPACE_CLI_CONFIG_DIR_STOCK || join(homedir(), '.config', 'gws')
  // Without the key beside it, the sign-in can't be read: it is in the keychain then.
  if (!readClient(stock) || !hasToken(stock) || !existsSync(join(stock, '.encryption_key'))) return false
  try {
    makePrivateFolder(gwsConfigDir())
    for (const entry of readdirSync(stock, { withFileTypes: true })) {
      if (!entry.isFile()) continue
      const copy = join(gwsConfigDir(), entry.name)
      copyFileSync(join(stock, entry.name), copy)
      chmodSync(copy, 0o600)
    }
    const connectedAt = new Date().toISOString()
    writeMeta({ ...readMeta(), connectedAt, services: normaliseServices([]), clientSource: 'own' })
    setGoogleSetup({ project: true, apis: true, consent: true, client: true, login: true })
    console.log(`[gws] adopted the stock gws login from ${stock}`)
    connectionsChanged.emit()
    return true
  } catch (error) {
    console.warn(`[gws] adopt failed: ${errMsg(error)}`)
    return false
  }
}
