import '../ui/page.css'
import { routeOf } from './router.ts'

// Read once: a window keeps its screen for the life of the page, whatever a link does to the fragment.
const route = routeOf(window.location)

// Side by side: what draws is as large as what is drawn.
const [{ drawWindow }, Screen] = await Promise.all([import('./draw-window.tsx'), route.load().catch(failing)])
drawWindow(route, Screen)

/** Shows why the code did not come. */
function failing(reason: unknown) {
  return (): never => {
    throw reason
  }
}
