// Runs one application for all tests of a journey.

import { afterAll, beforeAll } from 'vitest'
import { type Ombrel, type Options, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

/** The application that `useOmbrel` has started. */
export let ombrel: Ombrel

/** Starts the application before the first test and signs a user in. Recordings are silent unless `conversation` names one. */
export function useOmbrel(options?: Options): void {
  beforeAll(async () => {
    ombrel = await startOmbrel({ conversation: 'none', ...options })
    await signIn(ombrel)
  })
  afterAll(() => ombrel?.close())
}
