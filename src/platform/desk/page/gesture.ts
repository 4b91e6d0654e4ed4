// Safari lets a page open tabs, use the clipboard and see the screen only while it handles a click or a key, and the core's wish
// arrives after that. But a timer that begins during a click still counts as a part of it, for a second.

const MOMENTS_MS = [25, 75, 150, 300, 600, 950]

let momentsLeft = 0
const waiting: (() => void)[] = []

/** Notices the clicks and keys in a page. */
export function watchGestures(page: Window): void {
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

/** Does something that the browser may refuse, and tries again as long as the last click or key counts. */
export async function inGesture<Result>(act: () => Promise<Result>): Promise<Result> {
  for (;;) {
    try {
      return await act()
    } catch (error) {
      if (momentsLeft === 0) throw error
      await new Promise<void>((moment) => waiting.push(moment))
    }
  }
}
