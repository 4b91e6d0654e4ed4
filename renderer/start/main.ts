import '../ui/page.css'
import { drawWindow } from './draw-window.tsx'
import { routeOf } from './router.ts'

// Read once: a window keeps its screen for the life of the page, whatever a link does to the fragment.
const route = routeOf(window.location)
drawWindow(route, await route.load().catch(failing))

/** Shows why the code did not come. */
function failing(reason: unknown) {
  return (): never => {
    throw reason
  }
}
