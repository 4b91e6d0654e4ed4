// A screen whose code is loaded when it is needed, or a little earlier. React's `lazy` always waits once, even when the code has
// been loaded already, and React then shows the screen up to 300 ms later, to avoid flicker. This one is drawn at once.

import { type ComponentType, createElement, lazy, type ReactNode, useState } from 'react'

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
    arriving ??= fetchScreen().then((screen) => {
      arrived = screen
      return { default: screen }
    })
    return arriving
  }
  const Awaited = lazy(load)

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each screen, never while something is drawn
  function Screen(props: Props) {
    // Chosen only once, because the screen would lose its state if another component took its place.
    const [Shown] = useState(() => (arrived ?? Awaited) as ComponentType<Props>)
    return createElement(Shown, props)
  }
  return Object.assign(Screen, { fetchAhead: () => void load().catch(() => {}) })
}
