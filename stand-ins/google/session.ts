// The sign-in that the tool stores in its configuration folder. The real one is encrypted, with a key that lies beside it.

import { randomUUID } from 'node:crypto'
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

/** A sign-in for all of Google's programs, which the user may have made for their own work. */
type UsersOwn = GoogleSession & { quota_project_id?: string }

export interface GoogleClient {
  client_id: string
  client_secret: string
  project_id?: string
}

export const inToolFolder = (name: string) =>
  join(process.env.GOOGLE_WORKSPACE_CLI_CONFIG_DIR ?? folderOfAccount(), name)

/** The local service uses the sign-in of Ombrel's active account, to whose folders the fixed names in the data folder lead. */
function folderOfAccount(): string {
  const bot = inData('bot')
  return existsSync(bot) ? join(dirname(realpathSync(bot)), 'gws') : join(homedir(), '.config', 'gws')
}

export function readClient(): GoogleClient {
  const client = readJson<{ installed?: GoogleClient }>(inToolFolder('client_secret.json'))?.installed
  if (client?.client_id) return client
  throw new GoogleRefusal(401, 'No OAuth client configured. Save client_secret.json first.', 'authError', 2)
}

/** The file that this variable names goes before the tool's own sign-in, and a sign-out deletes it. */
const namedFile = () => process.env.GOOGLE_WORKSPACE_CLI_CREDENTIALS_FILE ?? ''

/** Real files don't say whose they are, so the stand-in neither uses nor deletes those of a developer. */
function usersOwn(file: string): UsersOwn | null {
  const found = readJson<UsersOwn>(file)
  return found?.email ? found : null
}

/** What the user has set for all of Google's programs only counts where the tool has nothing of its own. */
function forAllPrograms(): UsersOwn | null {
  const ofGcloud = join(homedir(), '.config', 'gcloud', 'application_default_credentials.json')
  return usersOwn(process.env.GOOGLE_APPLICATION_CREDENTIALS ?? ofGcloud)
}

export function readSession(): GoogleSession {
  const hasKey = existsSync(inToolFolder('.encryption_key'))
  const stored = hasKey ? readJson<GoogleSession>(inToolFolder('credentials.enc')) : null
  const session = usersOwn(namedFile()) ?? stored ?? forAllPrograms()
  if (session) return session
  throw new GoogleRefusal(401, 'No credentials found. Run `gws auth login`.', 'authError', 2)
}

/** Returns the project for which Google counts the calls. */
export function projectOfCalls(): string {
  const { GOOGLE_WORKSPACE_PROJECT_ID: named } = process.env
  return named || readClient().project_id || forAllPrograms()?.quota_project_id || ''
}

export function saveSession(session: GoogleSession, folder = inToolFolder('')): void {
  const key = join(folder, '.encryption_key')
  if (!existsSync(key)) writeWhole(key, randomUUID(), 0o600)
  writeWhole(join(folder, 'credentials.enc'), JSON.stringify(session), 0o600)
}

export function endSession(): void {
  for (const name of ['credentials.enc', 'token_cache.json']) rmSync(inToolFolder(name), { force: true })
  if (usersOwn(namedFile())) rmSync(namedFile())
}
