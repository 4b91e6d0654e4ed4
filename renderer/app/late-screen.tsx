// A screen whose code is loaded when it is needed, or a little earlier. React's `lazy` always waits once, even when the code has
// been loaded already, and React then shows the screen up to 300 ms later, to avoid flicker. This one is drawn at once.

import { type ComponentType, createElement, lazy, type ReactNode, useState } from 'react'

/** Prepares another attempt for the screens whose code could not be loaded. */
const renewals = new Set<() => void>()

/**
 * `lazy` throws the same error for ever. Call this once the user has seen the error, so that the next attempt loads the code again.
 * Any earlier, React's own second attempt would begin a new load each time, and the error would never appear.
 */
export function forgetFailedLoads(): void {
  for (const renew of renewals) renew()
  renewals.clear()
}

export interface LateScreen<Props = object> {
  (props: Props): ReactNode
  /** Loads the code before the screen is needed. A failure shows only when the screen is drawn. */
  fetchAhead(): void
}

export function lateScreen<Props extends object = object>(
  fetchScreen: () => Promise<ComponentType<Props>>,
): LateScreen<Props> {
  let arrived: ComponentType<Props> | null = null
  let arriving: Promise<{ default: ComponentType<Props> }> | null = null

  function load() {
    arriving ??= fetchScreen().then(
      (screen) => {
        arrived = screen
        return { default: screen }
      },
      (error) => {
        arriving = null
        renewals.add(() => {
          Awaited = lazy(load)
        })
        throw error
      },
    )
    return arriving
  }
  let Awaited = lazy(load)

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each screen, never while something is drawn
  function Screen(props: Props) {
    // Chosen only once, because the screen would lose its state if another component took its place.
    const [Shown] = useState(() => (arrived ?? Awaited) as ComponentType<Props>)
    return createElement(Shown, props)
  }
  return Object.assign(Screen, { fetchAhead: () => void load().catch(() => {}) })
}
