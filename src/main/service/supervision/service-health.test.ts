/*
 * Checks in a table which reason whyServiceIsStale gives for ending a process, or null when it may
 * stay. The reasons come from its command line, its start time against that of the binary, and its
 * pid against launchd's.
 */
import { expect, test } from 'vitest'
import { whyServiceIsStale } from './service-health.ts'

test('the process in the endpoint file is ended only when another one should serve', () => {
  const installed = Date.parse('2030-05-10T03:00:00Z')
  const later = installed + 600_000
  const commandLine = '/Users/kim/.ombrel/bin/ombrel-daemon --daemon'
  const predates = 'the running daemon predates the installed binary'
  // Each row holds the expected reason, then the arguments. A start 4 seconds before the binary is
  // tolerated, while 9 days is not. An empty command line, an unreadable start time or a binary
  // time of 0 gives no reason. A launchd pid of null means an orphan, but an omitted one is not
  // judged.
  const cases: [ReturnType<typeof whyServiceIsStale>, ...Parameters<typeof whyServiceIsStale>][] = [
    [null, '', installed - 1e9, installed, { endpoint: 1, launchd: null }],
    [
      'an MCP bridge is serving the endpoint instead of the supervised daemon',
      'ombrel-daemon --mcp-stdio',
      later,
      installed,
    ],
    [null, commandLine, later, installed],
    [null, commandLine, installed - 4000, installed],
    [predates, commandLine, installed - 9 * 86_400_000, installed],
    [null, commandLine, Number.NaN, installed],
    [null, commandLine, installed - 1e9, 0],
    [
      "the daemon serving the endpoint (pid 58368) is an orphan — launchd's service is not running",
      commandLine,
      later,
      installed,
      { endpoint: 58368, launchd: null },
    ],
    [
      "the daemon serving the endpoint (pid 58368) is not launchd's instance (pid 61000)",
      commandLine,
      later,
      installed,
      { endpoint: 58368, launchd: 61000 },
    ],
    [null, commandLine, later, installed, { endpoint: 58368, launchd: 58368 }],
    [null, commandLine, later, installed, { endpoint: 58368 }],
  ]
  for (const [reason, ...process] of cases) expect(whyServiceIsStale(...process)).toBe(reason)
})
