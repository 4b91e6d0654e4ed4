/*
 * Checks the order of version strings with a table: each row holds two versions and the result of
 * comparing the first with the second.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './service-version.ts'

test('versions are ordered by their first three numbers, pre-releases before the release', () => {
  const cases: [string, string, number][] = [
    ['1.2.3', '1.2.3-beta', 1],
    ['v1.2', '1.2.0', 0],
    ['1.2.3-alpha', '1.2.3-beta', -1],
    ['1.10.0', '1.9.9', 1],
    ['1.2.3.4', '1.2.3.5', 0],
    ['2.0.0-rc-1', 'v2.0.0-rc-1', 0],
    ['1.x.1', '1.0.2', -1],
  ]
  // The pair stands on both sides so that a failure shows which versions were compared.
  for (const [a, b, order] of cases) expect([a, b, compareVersions(a, b)]).toEqual([a, b, order])
})
