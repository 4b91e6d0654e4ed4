import { defineConfig } from 'vitest/config'

// Ombrel and the stand-ins speak the language of the machine, and the tests expect English. The processes of the tests inherit this.
process.env.LC_ALL = 'C.UTF-8'

/** Long enough for a machine with other work: only a test that hangs comes near it. */
const limits = { testTimeout: 60_000, hookTimeout: 60_000, expect: { poll: { timeout: 20_000 } } }

const setupFiles = ['src/testing/run-setup/home-between-tests.ts', 'src/testing/run-setup/patience.ts']

export default defineConfig({
  test: {
    // What the core logs is of interest only where a test fails.
    silent: 'passed-only',
    // Many tests start real programs, which takes a while: only an unusual one is named.
    slowTestThreshold: 20_000,
    // Otherwise, Node warns of its own storage whenever a test stands in for that of a browser.
    execArgv: ['--no-experimental-webstorage'],
    globalSetup: 'src/testing/run-setup/run-folder.ts',
    projects: [
      {
        test: {
          name: 'unit',
          ...limits,
          setupFiles,
          include: ['{src,bridge,renderer,stand-ins,scripts}/**/*.test.{ts,tsx}'],
          // Local time is part of many rules; tests that need another zone set it themselves.
          // The developer's own coding agents must never be run.
          env: { TZ: 'UTC', OMBREL_AGENTS: '/no-agents' },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['e2e/**/*.journey.ts'],
          globalSetup: 'e2e/fresh-build.ts',
          setupFiles: [...setupFiles, 'e2e/report-failures.ts'],
          // Each runs a whole application and a browser, on several processors at once.
          maxWorkers: '50%',
          ...limits,
        },
      },
    ],
  },
})
