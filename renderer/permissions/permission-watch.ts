// Keeps up with what the user does in System Settings: macOS tells nobody when a permission changes, so it is asked.

import { ombrel } from '../ombrel.ts'
import type { Permissions } from './perm-summary.ts'

const POLL_MS = 2000
// A slow core must not leave the user in front of an empty panel.
const FIRST_ANSWER_MS = 6000
// Asking for the recording permissions starts a helper program, so that is done only as often as it may matter.
const FULL_POLL_EVERY = 5

interface Listeners {
  /** There is something else to draw. */
  onChange: (perm: Permissions) => void
  /** The core has answered, whether or not anything changed. `isFirst` is true once: when capture is first known. */
  onStatus: (perm: Permissions, isFirst: boolean) => void
}

export function watchPermissions({ onChange, onStatus }: Listeners) {
  let perm: Permissions | null = null
  let polls = 0
  let isPolling = false
  let isCaptureKnown = false
  let isStopped = false

  function draw(next: Permissions) {
    if (isStopped || (perm && isSame(perm, next))) return
    perm = next
    onChange(next)
  }

  async function poll() {
    if (isPolling || isStopped) return
    isPolling = true
    polls++
    try {
      const next: Permissions = isCaptureSettled(perm, polls)
        ? await ombrel.permissions.auxStatus().then((others) => ({ ...perm, ...others }))
        : await ombrel.permissions.status()
      if (isStopped) return
      draw(next)
      const isFirst = !isCaptureKnown && next.mic !== undefined && next.screen !== undefined
      isCaptureKnown ||= isFirst
      onStatus(next, isFirst)
    } catch {
      if (!perm) draw({})
    } finally {
      isPolling = false
    }
  }

  void poll()
  const timer = setInterval(poll, POLL_MS)
  const failSafe = setTimeout(() => perm || draw({}), FIRST_ANSWER_MS)

  return {
    /** Asks the system for a permission. Its refusal shows in the next status. */
    async request(ask: () => Promise<Permissions>) {
      try {
        const answer = await ask()
        // Only now: the user may have taken minutes, and other permissions may have changed meanwhile.
        draw({ ...perm, ...answer })
      } catch {
        // The status below tells how it stands.
      }
      void poll()
    },
    stop() {
      isStopped = true
      clearInterval(timer)
      clearTimeout(failSafe)
    },
  }
}

function isCaptureSettled(perm: Permissions | null, polls: number): boolean {
  if (perm?.mic !== 'granted') return false
  if (perm.screen === 'granted') return true
  return perm.audio === 'granted' && polls % FULL_POLL_EVERY !== 0
}

function isSame(one: Permissions, other: Permissions): boolean {
  const keys = ['mic', 'audio', 'screen', 'accessibility', 'inputMonitoring', 'automation'] as const
  return keys.every((key) => one[key] === other[key])
}
