// When a journey fails, prints what the main window showed and the end of the log. Both are deleted afterwards.

import { beforeEach } from 'vitest'
import { lastOmbrel } from './ombrel.ts'

beforeEach(({ onTestFailed }) => {
  onTestFailed(async () => console.error(await lastOmbrel()?.describe()))
})
