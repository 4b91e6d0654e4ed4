// The access tokens that the tool keeps for an hour.

import { renameSync, writeFileSync } from 'node:fs'
import { readJson } from '../local-service/data-folder.ts'
import { GoogleRefusal } from './refusal.ts'
import { type GoogleSession, inToolFolder, readSession } from './session.ts'
import { faultOf } from './told.ts'

const KEPT_MS = 3_600_000
const SAVING_MS = 50

/** Returns whose token a call uses. Tokens are kept by what they open alone, whoever has signed in meanwhile. */
export async function sessionOfToken(service: string): Promise<GoogleSession> {
  const cache = inToolFolder('token_cache.json')
  const tokens = readJson<Record<string, { session: GoogleSession; until: number }>>(cache) ?? {}
  const kept = tokens[service]
  if (kept && kept.until > Date.now()) return kept.session

  const session = readSession()
  if (faultOf(service) === 'no network') throw notRenewed('Connection failure: error sending request')
  tokens[service] = { session, until: Date.now() + KEPT_MS }
  // All calls use the same temporary file, so one that gets a token at the same time can take it away.
  const half = inToolFolder('token_cache.tmp')
  writeFileSync(half, JSON.stringify(tokens), { mode: 0o600 })
  await new Promise((resolve) => setTimeout(resolve, SAVING_MS))
  try {
    renameSync(half, cache)
  } catch {
    throw notRenewed('error while setting token: No such file or directory')
  }
  return session
}

/** The tool reports all reasons in the form in which it reports that a sign-in has expired. */
const notRenewed = (why: string) => new GoogleRefusal(401, `Failed to get token: ${why}`, 'authError', 2)
