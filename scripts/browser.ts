import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'microsoft-edge',
]
const MAC_APPLICATIONS = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
]

/** The path of the Chromium browser for the tests: the one in OMBREL_TEST_BROWSER, or the first that is installed. */
export function findBrowser(): string | undefined {
  const chosen = process.env.OMBREL_TEST_BROWSER
  if (chosen) return chosen
  const folders = (process.env.PATH ?? '').split(delimiter)
  const candidates = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
  return [...candidates, ...MAC_APPLICATIONS].find((path) => existsSync(path))
}

/** Installs a browser on Debian, if this process may install packages. */
export function installBrowser(): void {
  const isDebian = existsSync('/etc/debian_version') && existsSync('/usr/bin/apt-get')
  if (!isDebian || process.getuid?.() !== 0) return
  console.log('Installing Chromium for the tests (once)…')
  const environment = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  spawnSync('apt-get', ['update', '-qq'], { stdio: 'ignore', env: environment })
  // The pages contain Chinese and emoji. Without these fonts, the screenshots would show boxes instead.
  const packages = ['chromium', 'fonts-noto-cjk', 'fonts-noto-color-emoji']
  spawnSync('apt-get', ['install', '-y', '-qq', ...packages], {
    stdio: 'ignore',
    env: environment,
  })
}
