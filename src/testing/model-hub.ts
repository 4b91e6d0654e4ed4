// A stand-in for the hub from which Ombrel downloads models. Import this file before any module that uses the hub, since these
// read its address when they are loaded.

import { afterAll, beforeEach } from 'vitest'
import { testModelHub } from '../../stand-ins/testing.ts'

export const hub = await testModelHub()
Object.assign(process.env, hub.environment)
beforeEach(() => hub.reset())
afterAll(() => hub.close())
