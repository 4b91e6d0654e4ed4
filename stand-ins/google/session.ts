// The sign-in that the tool stores in its configuration folder. The real one is encrypted.

import { existsSync, realpathSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { inData, readJson, writeWhole } from '../local-service/data-folder.ts'
import { GoogleRefusal } from './refusal.ts'

export interface GoogleSession {
  email: string
  scopes: string[]
  refresh_token: string
}

export interface GoogleClient {
  client_id: string
  client_secret: string
  project_id?: string
}

const folder = () => process.env.GOOGLE_WORKSPACE_CLI_CONFIG_DIR ?? folderOfAccount()

/** The local service uses the sign-in of Ombrel's active account, to whose folders the fixed names in the data folder lead. */
function folderOfAccount(): string {
  const bot = inData('bot')
  return existsSync(bot) ? join(dirname(realpathSync(bot)), 'gws') : join(homedir(), '.config', 'gws')
}
const sessionFile = () => join(folder(), 'credentials.enc')

export function readClient(): GoogleClient {
  const client = readJson<{ installed?: GoogleClient }>(join(folder(), 'client_secret.json'))?.installed
  if (client?.client_id) return client
  throw new GoogleRefusal(401, 'No OAuth client configured. Save client_secret.json first.', 'authError', 2)
}

export function readSession(): GoogleSession {
  const session = readJson<GoogleSession>(sessionFile())
  if (session) return session
  throw new GoogleRefusal(401, 'No credentials found. Run `gws auth login`.', 'authError', 2)
}

export function saveSession(session: GoogleSession): void {
  writeWhole(sessionFile(), JSON.stringify(session), 0o600)
}

export function endSession(): void {
  for (const name of ['credentials.enc', 'token_cache.json']) rmSync(join(folder(), name), { force: true })
}
