/*
 * Times the Knowledge screen in one running app, once per round with few pages and once with many,
 * the few being the yardstick. `open` writes the pages to the subject's home, then runs a script
 * in its page that measures the opening.
 */
import { type Figure, medians } from './figure.ts'
import { IN_PAGE } from './in-page.ts'
import { makePages } from './make-pages.ts'
import type { Subject } from './subject.ts'

const MANY = 10_000
const FEW = 100
const ROUNDS = 5

/** Compares how long the Knowledge screen takes to open with many and with few pages. */
export async function measureManyPages(subject: Subject): Promise<Figure[]> {
  const open = (count: number) => {
    makePages(subject.home, count)
    return subject.run<number>(`
      ${IN_PAGE}
      const leave = () => {
        openView('Home')
        return disappears('[data-row]')
      }
      // Waits until the screen has the list of these pages.
      await leave()
      openView('Knowledge')
      await until(() => document.body.textContent.includes('Newest of ${count}'))
      return timeToOpen(leave, () => {
        openView('Knowledge')
        return appears('[data-row]')
      })`)
  }
  // Both cases share one home, so `open` waits for "Newest of 100" or "Newest of 10000" before it
  // measures.
  const times = await medians(ROUNDS, { few: () => open(FEW), many: () => open(MANY) })
  return [
    {
      name: `Knowledge opens with ${MANY} pages`,
      value: times.many,
      unit: 'ms',
      yardstick: { name: `with ${FEW} pages`, value: times.few },
      limit: 1.5,
    },
  ]
}
