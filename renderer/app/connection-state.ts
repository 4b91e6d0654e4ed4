import { useEffect, useState } from 'react'
import { ombrel } from '../ombrel.ts'
import { inOrder } from './late-answers.ts'
import { together } from './subscriptions.ts'

/**
 * Calls `read` now and after each change of the connections. Returns the last answer, undefined before the first one. While the
 * connections can't be read, they stay as they were last known.
 */
export function useConnectionState<Found>(read: () => Promise<Found | null>): Found | null | undefined {
  const [found, setFound] = useState<Found | null>()
  useEffect(() => {
    const begin = inOrder()
    const load = () => {
      const isInOrder = begin()
      read().then(
        (answer) => isInOrder() && setFound((last) => answer ?? last ?? null),
        () => {},
      )
    }
    load()
    // Ombrel may have started before the network was there.
    window.addEventListener('online', load)
    return together(ombrel.account.onConnectionsChanged(load), () =>
      window.removeEventListener('online', load),
    )
  }, [read])
  return found
}
