/** Unlike the runtime's own promise of it, this wait follows the clock that tests set. */
export function delay(ms: number): Promise<void> {
  return new Promise((resume) => setTimeout(resume, ms))
}
