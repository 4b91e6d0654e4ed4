// Notices when the user grants or removes a permission. macOS doesn't report that, so this asks every two seconds.

import { ombrel } from '../ombrel.ts'
import type { Permissions } from './permission-summary.ts'

const POLL_MS = 2000
/** If the core hasn't answered by then, the list is shown anyway, without knowing what is granted. */
const FIRST_ANSWER_MS = 6000
/**
 * Reading the recording permissions starts a helper program. Once a meeting can be recorded, only every fifth check does that.
 */
const FULL_POLL_EVERY = 5

interface Listeners {
  /** Called when a permission has changed. */
  onChange: (perm: Permissions) => void
  /** Called after every answer of the core. `isFirst` is true once: when the recording permissions are first known. */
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
    /** Makes macOS ask the user for a permission. */
    async request(ask: () => Promise<Permissions>) {
      try {
        const answer = await ask()
        // `perm` is read only now, since other permissions may have changed while the user was answering.
        draw({ ...perm, ...answer })
      } catch {
        // The next check shows whether the permission was granted.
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
  const keys = [
    'mic',
    'audio',
    'screen',
    'accessibility',
    'inputMonitoring',
    'automation',
    'listedAs',
  ] as const
  return keys.every((key) => one[key] === other[key])
}
