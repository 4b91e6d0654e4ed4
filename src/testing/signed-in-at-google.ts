import { vi } from 'vitest'
import { storeGoogleSession } from '../../stand-ins/testing.ts'
import { saveClient } from '../main/google/client-file.ts'
import { gwsConfigDir, writeMeta } from '../main/google/google-account.ts'
import { STAND_IN_RESOURCES } from './stand-in-resources.ts'

const OWN = { client_id: '77-own.apps.googleusercontent.com', client_secret: 'own', project_id: '' }

/** Connects Gmail, with the stand-in for the Google tool. Call this in a test that has a fresh home folder. */
export function signInAtGoogle(email: string): void {
  vi.stubEnv('OMBREL_RESOURCES', STAND_IN_RESOURCES)
  saveClient(OWN)
  writeMeta({ clientSource: 'own', email, services: ['gmail'], connectedAt: new Date().toISOString() })
  storeGoogleSession(gwsConfigDir(), email)
}
