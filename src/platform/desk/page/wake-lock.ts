let isWanted = false
let lock: WakeLockSentinel | null = null

/**
 * Keeps the screen on, and so the machine awake. The browser releases this lock whenever the tab is hidden, so it is taken again
 * when the tab is shown.
 */
export function keepAwake(wanted: boolean): void {
  if (isWanted === wanted) return
  isWanted = wanted
  void follow()
}

document.addEventListener('visibilitychange', follow)

async function follow(): Promise<void> {
  if (!isWanted) {
    await lock?.release()
    lock = null
  } else if (!document.hidden && (!lock || lock.released)) {
    // The browser may refuse, for instance when the battery is low, or not know this at all. Then the machine may go to sleep.
    lock = (await navigator.wakeLock?.request('screen').catch(() => null)) ?? null
  }
}
