/** The service may write its start time a moment before the installation has set the file's. */
const INSTALL_SLACK_MS = 5000

interface ServicePids {
  /** The process id in the endpoint file. */
  endpoint: number
  /** The one that launchd shows for the service: null when it shows none, absent when it wasn't asked. */
  launchd?: number | null
}

/** Why the process behind the endpoint file has to be ended, or null when it may stay. Times are epoch milliseconds. */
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
