/** The local service may start a moment before the installation sets the time of its executable. */
const INSTALL_SLACK_MS = 5000

interface ServicePids {
  /** The process id in the local service's endpoint file. */
  endpoint: number
  /**
   * The process id that launchd reports for the local service: null when it reports none, missing when it wasn't asked.
   */
  launchd?: number | null
}

/**
 * Returns why the process in the endpoint file has to be ended; null when it may stay. Times are in epoch milliseconds.
 */
export function whyServiceIsStale(
  commandLine: string,
  startedAt: number,
  binaryTime: number,
  pids?: ServicePids,
): string | null {
  if (!commandLine) return null
  if (commandLine.includes('--mcp-stdio')) {
    return 'an MCP bridge is serving the endpoint instead of the supervised daemon'
  }
  if (Number.isFinite(startedAt) && binaryTime > 0 && startedAt < binaryTime - INSTALL_SLACK_MS) {
    return 'the running daemon predates the installed binary'
  }
  if (!pids?.endpoint || pids.launchd === undefined || pids.launchd === pids.endpoint) return null
  const serving = `the daemon serving the endpoint (pid ${pids.endpoint})`
  return pids.launchd
    ? `${serving} is not launchd's instance (pid ${pids.launchd})`
    : `${serving} is an orphan — launchd's service is not running`
}
