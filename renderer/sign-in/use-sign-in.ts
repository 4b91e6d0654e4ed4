import { useEffect, useRef, useState } from 'react'
import type { SignInPhase } from '../../src/shared/contract/settings.ts'
import { ombrel } from '../ombrel.ts'

/** Why an attempt has not signed anybody in. */
export const REFUSALS = {
  failed: 'Sign-in didn’t complete — try again.',
  recording: 'A recording is in progress — finish it, then sign in.',
}

export type Refusal = keyof typeof REFUSALS | null

/** `onSettled` runs after every attempt, unless the application starts again for the new account. */
export function useSignIn(onSettled: () => void) {
  const [isBusy, setBusy] = useState(false)
  const [phase, setPhase] = useState<SignInPhase | null>(null)
  const [refusal, setRefusal] = useState<Refusal>(null)
  const attempts = useRef(0)

  useEffect(() => ombrel.account.onPhase(setPhase), [])

  /** While an attempt waits for the browser, another one takes its place. */
  async function signIn() {
    attempts.current += 1
    const attempt = attempts.current
    setBusy(true)
    setRefusal(null)
    setPhase('browser')
    const answer = await ombrel.account.login().catch(() => null)
    if (answer?.relaunching) return
    onSettled()
    // What became of an attempt that was given up says nothing about the one that still runs.
    if (attempt !== attempts.current) return
    setBusy(false)
    if (answer?.busy) setRefusal('recording')
    else if (!answer?.ok && !answer?.cancelled) setRefusal('failed')
  }

  return { signIn, isBusy, phase, refusal }
}
