/** Starts to measure how long this thread works, in ms. The time in which other programs keep the processor busy doesn't count. */
export function processorTime(): () => number {
  const before = process.threadCpuUsage()
  return () => {
    const { user, system } = process.threadCpuUsage(before)
    return (user + system) / 1000
  }
}
