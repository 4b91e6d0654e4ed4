import type { AccountResult } from '../../src/shared/contract/account.ts'

export const FAILED = "Sign-in didn't complete — try again."

/** Says why a sign-in has failed. Returns null if it succeeded, or if the user has started a new one instead. */
export function signInRefusal(answer: AccountResult | null): string | null {
  if (answer?.ok || answer?.cancelled) return null
  if (answer?.reason) return answer.reason
  return answer?.busy ? 'A recording is in progress — finish it, then sign in.' : FAILED
}
