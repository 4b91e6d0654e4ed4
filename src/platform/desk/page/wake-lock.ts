let isWanted = false
let lock: WakeLockSentinel | null = null

/** Keeps the screen on, and the machine awake with it. The browser lets go whenever its tab is hidden. */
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
    // Refused on an empty battery, and unknown to some browsers: the machine then follows its own settings.
    lock = (await navigator.wakeLock?.request('screen').catch(() => null)) ?? null
  }
}
