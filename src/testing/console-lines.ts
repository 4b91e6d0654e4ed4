import { vi } from 'vitest'

/** Returns a list that gets what is written to the console from now on, in place of the terminal. */
export function consoleLines(): string[] {
  const lines: string[] = []
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation((...said) => void lines.push(said.join(' ')))
  }
  return lines
}
