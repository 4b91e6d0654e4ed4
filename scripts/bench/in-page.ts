/** Functions for what a measurement runs in a window's page. */
export const IN_PAGE = `
  const painted = () => new Promise((done) => requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = done
    port2.postMessage(0)
  }))
  const until = async (look) => {
    for (;;) {
      const found = look()
      if (found) return found
      await new Promise((later) => setTimeout(later))
    }
  }
  const appears = (selector) => until(() => document.querySelector(selector))
  const disappears = (selector) => until(() => !document.querySelector(selector))
  // What is opened shows with the next frame, which may be due at once or in 16 ms: begun at each part of a frame in
  // turn, that wait is the same for all.
  const timeToOpen = async (close, open) => {
    const parts = [0, 4, 8, 12]
    let total = 0
    for (const part of parts) {
      await close()
      const frame = await new Promise(requestAnimationFrame)
      await until(() => performance.now() - frame >= part)
      const begin = performance.now()
      await open()
      await painted()
      total += performance.now() - begin
    }
    return total / parts.length
  }
`
