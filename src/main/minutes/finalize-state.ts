let running = 0

export function beginFinalize(): void {
  running += 1
}

export function endFinalize(): void {
  running = Math.max(0, running - 1)
}

/** Minutes are being written, for one meeting or several. */
export function isFinalizing(): boolean {
  return running > 0
}
