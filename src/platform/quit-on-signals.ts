import type { Desktop } from './desktop.ts'

/** One Ctrl+C comes several times: from the terminal, from `npm`, and from the program that has started this one. */
const SAME_PRESS_MS = 1000
/** Who presses again so soon does not want to be asked. */
const INSISTING_MS = 10_000

/** The terminal's Ctrl+C is a request to quit like any other. */
export function quitOnSignals({ quit, exit }: Pick<Desktop['application'], 'quit' | 'exit'>): void {
  outliveTerminal()
  let askedAt = Number.NEGATIVE_INFINITY
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      const passed = Date.now() - askedAt
      if (passed < SAME_PRESS_MS) return
      if (passed < INSISTING_MS) return exit(1)
      askedAt = Date.now()
      quit()
      if (signal === 'SIGINT') setTimeout(tellWhyItStays, SAME_PRESS_MS).unref()
    })
  }
}

/** A terminal that was closed takes no more lines. The next one would end the process in the middle of its last work. */
export function outliveTerminal(): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
}

/** Whoever has asked looks at the terminal, and the question is in a window. Written past the log. */
function tellWhyItStays(): void {
  process.stderr.write(
    '\nOmbrel has something to finish or to ask first: see its window. Ctrl+C again ends it at once.\n',
  )
}
