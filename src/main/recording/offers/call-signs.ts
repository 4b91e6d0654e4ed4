// Finds out which applications are in a call. Some start a program of their own for each call, and a call in a browser
// can be recognised by the address of its tab.

import { basename } from 'node:path'
import { BROWSERS, CALL_APPS, type CallApp } from '../../../shared/meetings/call-apps.ts'
import { outputOf } from './standing-shell.ts'

const MEET_CALL = /\bmeet\.google\.com\/[a-z]{3}-[a-z]{4}-[a-z]{3}\b/i

/** Whether each program shows a call. A program that could not be asked yet is missing here. */
export type Signs = ReadonlyMap<string, boolean>

export function presentApps(signs: Signs): CallApp[] {
  return CALL_APPS.filter((app) => app.signs?.some((sign) => signs.get(sign)))
}

/**
 * Returns the applications whose call has begun between two looks. A sign counts as new only when it was certainly
 * missing before, and one browser that never answers does not hide a call in another.
 */
export function appearedApps(before: Signs, now: Signs): CallApp[] {
  return presentApps(now).filter(
    ({ signs = [] }) =>
      !signs.some((sign) => before.get(sign)) &&
      signs.some((sign) => now.get(sign) && before.get(sign) === false),
  )
}

/** Looks for signs of calls. A program that can't be asked keeps its last answer. */
export async function lookForSigns(last: Signs): Promise<Signs> {
  const running = await runningPrograms()
  if (!running) return last
  const signs = new Map(CALL_APPS.flatMap(({ signs = [] }) => signs).map((name) => [name, running.has(name)]))
  let isFound = false
  for (const { program: browser } of BROWSERS.filter(({ program }) => running.has(program))) {
    // Once one browser shows a call, the others are not asked: that takes longer than everything else here.
    const answer: boolean | null = isFound ? null : await showsCall(browser)
    isFound ||= answer === true
    const known = answer ?? last.get(browser)
    if (known === undefined) signs.delete(browser)
    else signs.set(browser, known)
  }
  return signs
}

async function runningPrograms(): Promise<Set<string> | null> {
  const listed = await outputOf('ps', '-ax', '-o', 'comm=')
  return listed === null ? null : new Set(listed.split('\n').map((path) => basename(path.trim())))
}

async function showsCall(browser: string): Promise<boolean | null> {
  const addresses = await outputOf(
    'osascript',
    '-e',
    `tell application "${browser}" to get URL of tabs of windows`,
  )
  return addresses === null ? null : MEET_CALL.test(addresses)
}
