import { useEffect, useState } from 'react'
import type { SignInPhase } from '../../src/shared/contract/account.ts'
import { newestOnly } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { type Refusal, signInRefusal } from './refusal.ts'

/** Signs the user in with the browser. Calls `onSettled` after every attempt, unless Ombrel restarts for the new account. */
export function useSignIn(onSettled: () => void) {
  const [isBusy, setBusy] = useState(false)
  const [phase, setPhase] = useState<SignInPhase | null>(null)
  /** Says why the last attempt has failed. */
  const [refusal, setRefusal] = useState<Refusal | null>(null)
  const [begin] = useState(newestOnly)

  useEffect(() => ombrel.account.onPhase(setPhase), [])

  /** Can be called again while an attempt is waiting for the browser. The new attempt then replaces it. */
  async function signIn() {
    const isNewest = begin()
    setBusy(true)
    setRefusal(null)
    setPhase('browser')
    const answer = await ombrel.account.login().catch(() => null)
    if (answer?.relaunching) return
    onSettled()
    // The result of a replaced attempt must not be shown while the newer one is still running.
    if (!isNewest()) return
    setBusy(false)
    setRefusal(signInRefusal(answer, languageNow()))
  }

  return { signIn, isBusy, phase, refusal }
}
