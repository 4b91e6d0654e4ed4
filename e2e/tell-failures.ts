// When a journey fails: what the window showed and what the core logged, since both are gone afterwards.

import { beforeEach } from 'vitest'
import { lastOmbrel } from './ombrel.ts'

beforeEach(({ onTestFailed }) => {
  onTestFailed(async () => console.error(await lastOmbrel()?.describe()))
})
