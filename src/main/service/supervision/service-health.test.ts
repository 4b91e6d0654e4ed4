import { expect, test } from 'vitest'
import { whyServiceIsStale } from './service-health.ts'

test('the process behind the endpoint file is stale when', () => {
  const installed = Date.parse('2030-05-10T03:00:00Z')
  const later = installed + 600_000
  const daemon = '/Users/kim/.ombrel/bin/ombrel-daemon --daemon'
  const predates = 'the running daemon predates the installed binary'
  const cases: [ReturnType<typeof whyServiceIsStale>, ...Parameters<typeof whyServiceIsStale>][] = [
    [null, '', installed - 1e9, installed, { endpoint: 1, launchd: null }],
    [
      'an MCP bridge is serving the endpoint instead of the supervised daemon',
      'ombrel-daemon --mcp-stdio',
      later,
      installed,
    ],
    [null, daemon, later, installed],
    [null, daemon, installed - 4000, installed],
    [predates, daemon, installed - 9 * 86_400_000, installed],
    [null, daemon, Number.NaN, installed],
    [null, daemon, installed - 1e9, 0],
    [
      "the daemon serving the endpoint (pid 58368) is an orphan — launchd's service is not running",
      daemon,
      later,
      installed,
      { endpoint: 58368, launchd: null },
    ],
    [
      "the daemon serving the endpoint (pid 58368) is not launchd's instance (pid 61000)",
      daemon,
      later,
      installed,
      { endpoint: 58368, launchd: 61000 },
    ],
    [null, daemon, later, installed, { endpoint: 58368, launchd: 58368 }],
    [null, daemon, later, installed, { endpoint: 58368 }],
  ]
  for (const [reason, ...process] of cases) expect(whyServiceIsStale(...process)).toBe(reason)
})
