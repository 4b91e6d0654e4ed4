// What a real Electron refuses is refused here too, and the test hears of it even where the application has caught it.

import { mac } from './connection.ts'

export function refuse(what: string): never {
  const error = new TypeError(what)
  void mac('fault', error.stack ?? what)
  throw error
}

export function check(isRight: unknown, what: string): asserts isRight {
  if (!isRight) refuse(what)
}

/** What Electron takes for an integer: neither a fraction, nor the -0 that rounding a small negative number gives. */
export function isInteger(value: unknown): value is number {
  return Number.isInteger(value) && !Object.is(value, -0)
}

export function isText(value: unknown): value is string {
  return typeof value === 'string'
}

export function isBoolean(value: unknown): value is boolean {
  return typeof value === 'boolean'
}

/** Tells of members that Electron has and the stand-in lacks, even where the application asks for them with "?.". */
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

/** A promise that comes to such an object asks whether it is another promise; the rest is for printing and importing. */
const ASKED_BY_NODE = new Set(['then', 'toJSON', 'domain', '__esModule', 'default'])
