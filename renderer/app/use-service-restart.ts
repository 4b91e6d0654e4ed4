import { useState } from 'react'
import { ombrel } from '../ombrel.ts'
import { ipcReason } from './error-text.ts'
import { useApp } from './store.ts'

/** For a button that restarts the local service. Afterwards the connection is checked again, also when the restart has failed. */
export function useServiceRestart() {
  const [isRestarting, setRestarting] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  async function restart() {
    setRestarting(true)
    setFailure(null)
    try {
      await ombrel.win.restartDaemon()
    } catch (error) {
      setFailure(`Couldn't restart the background service: ${ipcReason(error) || 'unknown error'}`)
    }
    await useApp
      .getState()
      .refreshConnection()
      .finally(() => setRestarting(false))
  }

  const label = isRestarting ? 'Restarting…' : failure ? 'Try again' : 'Restart background service'
  return { restart, isRestarting, failure, label }
}
