/** A hidden window isn't drawn. It doesn't wait for that longer than this. */
const LONGEST_WAIT_MS = 1000

/** Calls back once the window has shown something. Returns a function that cancels this. */
export function whenDrawn(callBack: () => void): () => void {
  const stop = () => {
    drawings.disconnect()
    clearTimeout(timer)
  }
  const finish = () => {
    stop()
    callBack()
  }
  const drawings = new PerformanceObserver(finish)
  const timer = setTimeout(finish, LONGEST_WAIT_MS)
  drawings.observe({ type: 'paint', buffered: true })
  return stop
}
