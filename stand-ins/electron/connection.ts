// The connection between the stand-in for Electron's module, which runs in the application, and the Mac of the test.

import { connect } from 'node:net'
import type { ApplicationSide, MacSide } from './sides.ts'
import { converse } from './wire.ts'

const PORT = 'OMBREL_STAND_IN_MAC'

const functions = {} as ApplicationSide

/** Adds functions that the Mac can call in the application. Each module of the stand-in adds its own. */
export function hear(some: Partial<ApplicationSide>): void {
  Object.assign(functions, some)
}

export const socket = connect(Number(process.env[PORT]), '127.0.0.1')
export const mac = converse<MacSide, ApplicationSide>(socket, functions)
void mac('started', process.pid)
