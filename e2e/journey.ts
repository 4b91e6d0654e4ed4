// One application for a whole journey: it runs before the first test and ends after the last.

import { afterAll, beforeAll } from 'vitest'
import { type Ombrel, type Options, startOmbrel } from './ombrel.ts'
import { signIn } from './signing-in.ts'

/** The application that `useOmbrel` has started. */
export let ombrel: Ombrel

/** Somebody is signed in, and nobody speaks unless a conversation is named. */
export function useOmbrel(options?: Options): void {
  beforeAll(async () => {
    ombrel = await startOmbrel({ conversation: 'none', ...options })
    await signIn(ombrel)
  })
  afterAll(() => ombrel?.close())
}
