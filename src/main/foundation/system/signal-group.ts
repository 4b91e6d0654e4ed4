/** Sends a signal to all programs of a process group. Returns whether any of them was still running. The signal 0 only asks. */
export function signalGroup(group: number | undefined, signal: NodeJS.Signals | 0): boolean {
  try {
    return group !== undefined && process.kill(-group, signal)
  } catch {
    return false
  }
}
