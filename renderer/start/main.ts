import { drawWindow } from './draw-window.tsx'
import { routeOf } from './router.ts'

// The address is read only once: a window keeps its screen, even when a link changes the address later.
const route = routeOf(window.location)
drawWindow(route, await route.load().catch(screenThatFails))

/** Returns a screen that throws the error when it is drawn, so that `ErrorBoundary` shows it. */
function screenThatFails(reason: unknown) {
  return (): never => {
    throw reason
  }
}
