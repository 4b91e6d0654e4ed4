import { lateScreen } from '../app/late-screen.tsx'
import { drawWindow } from './draw-window.tsx'
import { routeOf } from './router.ts'

// The address is read only once: a window keeps its screen, even when a link changes the address later.
const route = routeOf(window.location)
// After a failure, the screen loads its code itself, so that the user can try again.
drawWindow(route, await route.load().catch(() => lateScreen(route.load)))
