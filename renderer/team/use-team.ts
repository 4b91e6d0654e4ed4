import { useEffect } from 'react'
import { useApp } from '../app/store.ts'
import { refreshTeam, useChange, withChange } from './change-team.ts'
import { useKnownTeam } from './known-team.ts'
import { tellLostPlace } from './tell-lost-place.ts'

const RETRY_MS = 15_000

/** The team as it is shown. Whoever comes back to it from elsewhere finds it as it is by then. */
export function useTeam() {
  const { signedIn: isSignedIn, userId } = useApp((app) => app.identity)
  const { view, problem } = useKnownTeam()
  const expected = useChange((change) => change.expected)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has another team
  useEffect(() => {
    if (!isSignedIn) return
    void refreshTeam()
    const stopTelling = tellLostPlace()
    const look = () => document.visibilityState === 'visible' && void refreshTeam()
    const retry = setInterval(() => useKnownTeam.getState().problem && look(), RETRY_MS)
    window.addEventListener('focus', look)
    document.addEventListener('visibilitychange', look)
    return () => {
      stopTelling()
      clearInterval(retry)
      window.removeEventListener('focus', look)
      document.removeEventListener('visibilitychange', look)
    }
  }, [isSignedIn, userId])

  return { isSignedIn, view: view && withChange(view, expected), problem }
}
