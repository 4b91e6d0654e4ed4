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
      const view = (name) => [...document.querySelectorAll('nav[aria-label="Views"] button')]
        .find((button) => button.textContent === name)
      const leave = () => {
        view('Home').click()
        return disappears('[data-row]')
      }
      // Waits until the screen has the list of these pages.
      await leave()
      view('Knowledge').click()
      await until(() => document.body.textContent.includes('Newest of ${count}'))
      return timeToOpen(leave, () => {
        view('Knowledge').click()
        return appears('[data-row]')
      })`)
  }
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
