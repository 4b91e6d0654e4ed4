import { type Figure, medians } from './figure.ts'
import type { Subject } from './subject.ts'

const CALLS = 100

/**
 * Measures how long the core works for the panel with which the user sets up Google, which asks for its state every two seconds. What
 * any request takes, such as one that reads a setting, doesn't count.
 */
export async function measureGoogleSetup({ run }: Subject): Promise<Figure[]> {
  await run(`await ombrel.google.action('use_bundled')`)
  const timeOf = (request: string) => () =>
    run<number>(`
      const begin = performance.now()
      for (let call = 0; call < ${CALLS}; call++) await ombrel.google.${request}()
      return (performance.now() - begin) / ${CALLS}`)
  const times = await medians(5, { setup: timeOf('setupSnapshot'), setting: timeOf('proxy') })
  return [
    {
      name: "State of Google's set-up for its panel",
      value: times.setup - times.setting,
      unit: 'ms',
      limit: 5,
    },
  ]
}
