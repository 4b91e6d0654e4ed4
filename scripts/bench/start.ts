import { setTimeout as wait } from 'node:timers/promises'
import { startBareNode } from './bare-node.ts'
import { type Figure, medians } from './figure.ts'
import type { Subject } from './subject.ts'

const ROUNDS = 15
/** Ombrel's page is in a frame of the desk, which alone takes up to 1.3 times as long. On a Mac, there is no desk. */
const LIMIT = 2
/** A pause before and after each start, in which the measurement itself uses no processor time. */
const QUIET_MS = 500

/**
 * A script that presses the first button for another view as soon as a user could do so, and stores when the page shows the
 * result. A window that isn't visible yet, or that lets clicks pass, doesn't count.
 */
const PRESS = `(() => {
  const painted = (then) => requestAnimationFrame(() => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = then
    port2.postMessage(0)
  })
  const isInReach = (control) => {
    if (!control.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return false
    const { left, top, width, height } = control.getBoundingClientRect()
    const [x, y] = [left + width / 2, top + height / 2]
    if (!control.contains(document.elementFromPoint(x, y))) return false
    if (!frameElement) return true
    const frame = frameElement.getBoundingClientRect()
    return parent.document.elementFromPoint(frame.left + x, frame.top + y) === frameElement &&
      frameElement.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  }
  const press = (control) => {
    if (isInReach(control)) control.click()
    painted(() => (control.ariaCurrent ? (top.answeredAt = Date.now()) : press(control)))
  }
  const watch = new MutationObserver(() => {
    const control = document.querySelector('nav button:not([aria-current])')
    if (!control) return
    watch.disconnect()
    press(control)
  })
  watch.observe(document, { childList: true, subtree: true })
})()`

/** Measures the time from the start of the process until the page reacts to clicks, for a user who is signed in. */
export async function measureStart(subject: Subject): Promise<Figure[]> {
  const { tab, localService } = subject
  await subject.quit()
  const stopPressing = await tab.beforeEachPage(PRESS)

  async function timeOfStart(start: () => Promise<void>): Promise<number> {
    await wait(QUIET_MS)
    const begin = Date.now()
    await start()
    await wait(QUIET_MS)
    return (await tab.until<number>('top.answeredAt')) - begin
  }
  async function startOmbrel(): Promise<number> {
    const time = await timeOfStart(subject.launch)
    await subject.quit()
    return time
  }
  const times = await medians(ROUNDS, {
    async empty() {
      let end = () => {}
      const time = await timeOfStart(async () => {
        const node = await startBareNode()
        end = node.end
        await tab.go(node.link)
      })
      end()
      await tab.go('about:blank')
      return time
    },
    ombrel: startOmbrel,
    async withoutService() {
      await localService.next({ path: '/', does: 'hang', times: 0 })
      const time = await startOmbrel()
      await localService.reset()
      return time
    },
  })
  await stopPressing()
  await subject.start()

  const yardstick = { name: 'empty page of bare Node', value: times.empty }
  return [
    { name: 'Start to a main window that answers', value: times.ombrel, unit: 'ms', yardstick, limit: LIMIT },
    {
      name: 'Start while the local service hangs',
      value: times.withoutService,
      unit: 'ms',
      yardstick,
      limit: LIMIT,
    },
  ]
}
