/**
 * Functions for scripts that a measurement runs in the page of a window. They must be placed at the beginning of the script.
 */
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
  const openView = (name) => [...document.querySelectorAll('nav[aria-label="Views"] button')]
    .find((button) => button.textContent === name).click()
  // Returns the average time that "open" takes. Its result is shown with the next frame, which comes within 16 ms. To make this
  // wait the same for all measurements, each of them begins at four different moments of a frame.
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
