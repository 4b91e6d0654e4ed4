/** Waits with the global `setTimeout`, since the one in `node:timers/promises` ignores the fake clock of tests. */
export function delay(ms: number): Promise<void> {
  return new Promise((resume) => setTimeout(resume, ms))
}
