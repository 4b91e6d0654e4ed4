// Safari lets a page open tabs, use the clipboard and see the screen only while it handles a click or a key, and the core's wish
// arrives after that. But a timer that begins during a click still counts as a part of it, for a second.

const MOMENTS_MS = [25, 75, 150, 300, 600, 950]
const GESTURE_MS = 1000

let momentsLeft = 0
const waiting: (() => void)[] = []

/** Notices the clicks and keys in a page. */
export function watchGestures(page: Pick<Window, 'addEventListener'>): void {
  for (const type of ['click', 'keydown', 'keyup']) page.addEventListener(type, keepGesture, true)
}

function keepGesture(): void {
  momentsLeft += MOMENTS_MS.length
  for (const moment of MOMENTS_MS) {
    setTimeout(() => {
      momentsLeft -= 1
      for (const tryAgain of waiting.splice(0)) tryAgain()
    }, moment)
  }
}

/**
 * Does something that the browser may refuse, and tries again as long as the click or key before it counts. What the user clicks or
 * types much later is for something else.
 */
export async function inGesture<Result>(act: () => Promise<Result>): Promise<Result> {
  const begin = performance.now()
  for (;;) {
    try {
      return await act()
    } catch (error) {
      if (momentsLeft === 0 || performance.now() - begin > GESTURE_MS) throw error
      await new Promise<void>((moment) => waiting.push(moment))
    }
  }
}
