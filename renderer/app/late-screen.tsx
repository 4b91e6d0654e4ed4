// A screen whose code arrives when it is needed, or a little earlier. React's own lazy component always waits once,
// and what waited is held back for 300 ms so that nothing flickers: here, code that is there is drawn at once.

import { type ComponentType, createElement, lazy, type ReactNode, useState } from 'react'

export interface LateScreen<Props = object> {
  (props: Props): ReactNode
  /** Fetches the code ahead; when that fails, the screen says so once it is drawn. */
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
    // Chosen once: another component in its place would lose what the screen holds.
    const [Shown] = useState(() => (arrived ?? Awaited) as ComponentType<Props>)
    return createElement(Shown, props)
  }
  return Object.assign(Screen, { fetchAhead: () => void load().catch(() => {}) })
}
