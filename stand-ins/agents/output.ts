// How a stand-in for a coding agent ends with a single line of text. Both functions return the exit code.

export function say(line: string, exitCode = 0): number {
  console.log(line)
  return exitCode
}

/** Writes to the error output. */
export function fail(line: string, exitCode: number): number {
  console.error(line)
  return exitCode
}
