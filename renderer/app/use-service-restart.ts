/*
 * Restarts the local service through the core and gives a button its label, its busy state and the
 * reason of a failure. The shared store then learns the new state of the connection through
 * refreshConnection.
 */
import { useState } from 'react'
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'
import { ipcReason } from './error-text.ts'
import { useApp } from './store.ts'

const TEXTS = {
  en: {
    restart: 'Restart background service',
    restarting: 'Restarting…',
    retry: 'Try again',
    failed: (reason: string) => `Couldn't restart the background service: ${reason || 'unknown error'}`,
  },
  zh: {
    restart: '重启后台服务',
    restarting: '正在重启…',
    retry: '重试',
    failed: (reason: string) => `没能重启后台服务：${reason || '原因不明'}`,
  },
}

/** For a button that restarts the local service. Afterwards the connection is checked again, also when the restart has failed. */
export function useServiceRestart() {
  const texts = TEXTS[useLanguage()]
  const [isRestarting, setRestarting] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  async function restart() {
    setRestarting(true)
    setFailure(null)
    try {
      await ombrel.win.restartDaemon()
    } catch (error) {
      setFailure(texts.failed(ipcReason(error)))
    }
    // The button stays busy until the connection was checked. `finally` frees it even if that
    // check rejects, which restart() then passes on to its caller.
    await useApp
      .getState()
      .refreshConnection()
      .finally(() => setRestarting(false))
  }

  // A running retry says 'Restarting…', since being busy comes before an earlier failure.
  const label = isRestarting ? texts.restarting : failure ? texts.retry : texts.restart
  return { restart, isRestarting, failure, label }
}
