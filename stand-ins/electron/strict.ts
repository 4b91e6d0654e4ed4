// Checks for the stand-in for Electron. What a real Electron refuses is refused here too, and reported to the test, even if the
// application catches the error.

import { mac } from './connection.ts'

export function refuse(what: string): never {
  const error = new TypeError(what)
  void mac('fault', error.stack ?? what)
  throw error
}

export function check(isRight: unknown, what: string): asserts isRight {
  if (!isRight) refuse(what)
}

/** Whether Electron accepts a value as an integer. It refuses fractions, and also -0, which rounding can produce. */
export function isInteger(value: unknown): value is number {
  return Number.isInteger(value) && !Object.is(value, -0)
}

export function isText(value: unknown): value is string {
  return typeof value === 'string'
}

export function isBoolean(value: unknown): value is boolean {
  return typeof value === 'boolean'
}

/** Reports when the application uses members that the stand-in doesn't have, even if it does so with "?.". */
export function complete<Members extends object>(name: string, members: Members): Members {
  return new Proxy(members, {
    get(target, member, receiver) {
      if (typeof member === 'string' && !(member in target) && !ASKED_BY_NODE.has(member)) {
        void mac('fault', `The stand-in for Electron has no ${name}.${member}.`)
      }
      return Reflect.get(target, member, receiver)
    },
  })
}

/** Members that Node itself looks for: "then" when a promise resolves to an object, the others when printing or importing one. */
const ASKED_BY_NODE = new Set(['then', 'toJSON', 'domain', '__esModule', 'default'])
