import type { Desktop } from './desktop.ts'

/** One Ctrl+C arrives several times: from the terminal, from `npm`, and from the program that has started this one. */
const SAME_PRESS_MS = 1000
/** If the user presses Ctrl+C again so soon, the application ends without asking. */
const INSISTING_MS = 10_000

/** Lets Ctrl+C in the terminal quit the application in the same way as its menu does. */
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

/** Ignores errors of the output. After the terminal was closed, they would otherwise end the process before its work is done. */
export function outliveTerminal(): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
}

/** Tells the user in the terminal that the application has a question in a window. This isn't written to the log. */
function tellWhyItStays(): void {
  process.stderr.write(
    '\nOmbrel has something to finish or to ask first: see its window. Ctrl+C again ends it at once.\n',
  )
}
