// A hub of models for one test file. Import it before any module that fetches from there: its address is read at import.

import { afterAll, beforeEach } from 'vitest'
import { testModelHub } from '../../stand-ins/testing.ts'

export const hub = await testModelHub()
Object.assign(process.env, hub.environment)
beforeEach(() => hub.reset())
afterAll(() => hub.close())
