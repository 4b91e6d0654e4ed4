import { useEffect, useState } from 'react'
import type { SignInPhase } from '../../src/shared/contract/settings.ts'
import { newestOnly } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { signInRefusal } from './refusal.ts'

/** `onSettled` runs after every attempt, unless the application starts again for the new account. */
export function useSignIn(onSettled: () => void) {
  const [isBusy, setBusy] = useState(false)
  const [phase, setPhase] = useState<SignInPhase | null>(null)
  /** Why the last attempt has not signed anybody in. */
  const [refusal, setRefusal] = useState<string | null>(null)
  const [begin] = useState(newestOnly)

  useEffect(() => ombrel.account.onPhase(setPhase), [])

  /** While an attempt waits for the browser, another one takes its place. */
  async function signIn() {
    const isNewest = begin()
    setBusy(true)
    setRefusal(null)
    setPhase('browser')
    const answer = await ombrel.account.login().catch(() => null)
    if (answer?.relaunching) return
    onSettled()
    // What became of an attempt that was given up says nothing about the one that still runs.
    if (!isNewest()) return
    setBusy(false)
    setRefusal(signInRefusal(answer))
  }

  return { signIn, isBusy, phase, refusal }
}
