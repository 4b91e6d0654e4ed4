// Installs what the project needs, before `npm start` and `npm test`. It runs on whatever Node the machine has: the
// project's own runtime arrives with the packages.
const { execFileSync, spawnSync } = require('node:child_process')
const { existsSync, rmSync, statSync, symlinkSync } = require('node:fs')
const { join } = require('node:path')

/** The first version that has all that the scripts use. */
const OLDEST = '24.11'
const LOCK = 'package-lock.json'
const INSTALLED = join('node_modules', '.package-lock.json')
const RUNTIME = join('node_modules', '.bin', 'node')

process.chdir(join(__dirname, '..'))
const isWindows = process.platform === 'win32'

const isUpToDate = existsSync(INSTALLED) && statSync(INSTALLED).mtimeMs >= statSync(LOCK).mtimeMs
if (!isUpToDate || !hasRuntime()) install()
if (!hasRuntime()) useOwnNode()

function hasRuntime() {
  return spawnSync(RUNTIME, ['--version'], { shell: isWindows }).status === 0
}

function install() {
  console.log('Installing what Ombrel needs (once)…')
  const { status, error } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    stdio: 'inherit',
    shell: isWindows,
  })
  if (error) fail(`npm can't be started: ${error.message}`)
  if (status !== 0) fail('The packages could not be installed. What npm says above tells why.')
}

/** npm passes over a runtime that doesn't exist for this kind of machine, or can't be fetched. */
function useOwnNode() {
  rmSync(RUNTIME, { force: true })
  const answer = execFileSync('node', ['-p', '[process.versions.node, process.execPath].join()'], {
    encoding: 'utf8',
  })
  const [version, path] = answer.trim().split(',')
  if (version.localeCompare(OLDEST, 'en', { numeric: true }) < 0) {
    fail(
      `Ombrel needs Node.js ${OLDEST} or later. This machine has ${version}, and none could be installed for it ` +
        `(${process.platform} ${process.arch}). Get one from https://nodejs.org and try again.`,
    )
  }
  symlinkSync(path, RUNTIME)
}

function fail(reason) {
  console.error(reason)
  process.exit(1)
}
