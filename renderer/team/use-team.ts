import { useEffect } from 'react'
import { useApp } from '../app/store.ts'
import { refreshTeam, useChange, withChange } from './change-team.ts'
import { useKnownTeam } from './known-team.ts'
import { watchOwnRole } from './watch-own-role.ts'

const RETRY_MS = 15_000

/** The team, with a running change already applied. Loads it again each time the user comes back to the window. */
export function useTeam() {
  const { signedIn: isSignedIn, userId } = useApp((app) => app.identity)
  const { view, problem } = useKnownTeam()
  const expected = useChange((change) => change.expected)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has another team
  useEffect(() => {
    if (!isSignedIn) return
    void refreshTeam()
    const stopWatching = watchOwnRole()
    const look = () => document.visibilityState === 'visible' && void refreshTeam()
    const retry = setInterval(() => useKnownTeam.getState().problem && look(), RETRY_MS)
    window.addEventListener('focus', look)
    document.addEventListener('visibilitychange', look)
    return () => {
      stopWatching()
      clearInterval(retry)
      window.removeEventListener('focus', look)
      document.removeEventListener('visibilitychange', look)
    }
  }, [isSignedIn, userId])

  return { isSignedIn, view: view && withChange(view, expected), problem }
}
