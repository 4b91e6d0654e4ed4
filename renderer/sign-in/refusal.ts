import type { AccountResult } from '../../src/shared/contract/settings.ts'

export const FAILED = "Sign-in didn't complete — try again."

/** Why a sign-in has come to nothing; null when it has not, or when a newer attempt has taken over. */
export function signInRefusal(answer: AccountResult | null): string | null {
  if (answer?.ok || answer?.cancelled) return null
  if (answer?.reason) return answer.reason
  return answer?.busy ? 'A recording is in progress — finish it, then sign in.' : FAILED
}
