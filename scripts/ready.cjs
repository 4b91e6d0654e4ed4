// Installs what the project needs, before `npm start` and `npm test`. It runs on whatever Node the machine has: the
// project's own runtime arrives with the packages.
const { execFileSync, spawnSync } = require('node:child_process')
const { copyFileSync, existsSync, rmSync, statSync, symlinkSync } = require('node:fs')
const { join, resolve } = require('node:path')
const { optionalDependencies: runtimes } = require('../package.json')

/** The first version that runs Ombrel and its tests. The machine's own has to install the packages only, which takes less. */
const OLDEST = '24.22'
const LOCK = 'package-lock.json'
const INSTALLED = join('node_modules', '.package-lock.json')
const isWindows = process.platform === 'win32'
const NODE = isWindows ? 'node.exe' : 'node'
/** Where everything in the project finds Node. */
const PROGRAMS = join('node_modules', '.bin')
const RUNTIME = join(PROGRAMS, NODE)

process.chdir(join(__dirname, '..'))
if (!existsSync(INSTALLED) || statSync(INSTALLED).mtimeMs < statSync(LOCK).mtimeMs) install()
if (!runs(RUNTIME)) linkRuntime()

function install() {
  // npm leaves out without a word what an older Node could not load.
  if (!process.features.require_module) {
    fail(
      `Ombrel needs Node.js 20.19, 22.12 or later, and this machine has ${process.versions.node}. Get a newer one from ` +
        'https://nodejs.org and try again.',
    )
  }
  console.log('Installing what Ombrel needs (once)…')
  const { status, error } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    stdio: 'inherit',
    shell: isWindows,
  })
  if (error) fail(`npm can't be started: ${error.message}`)
  if (status !== 0) fail('The packages could not be installed. What npm says above tells why.')
}

function runs(program) {
  return spawnSync(program, ['--version']).status === 0
}

/** Until version 11, npm links none of several packages that have a program of the same name. */
function linkRuntime() {
  rmSync(RUNTIME, { force: true })
  const packaged = Object.keys(runtimes).map((name) => join('..', name, 'bin', NODE))
  const runtime = packaged.find((path) => runs(join(PROGRAMS, path))) ?? ownNode()
  if (isWindows) copyFileSync(resolve(PROGRAMS, runtime), RUNTIME)
  else symlinkSync(runtime, RUNTIME)
}

/** npm passes over a runtime that doesn't exist for this kind of machine, or can't be fetched. */
function ownNode() {
  const about = '[process.versions.node, process.execPath].join()'
  const [version, path] = execFileSync('node', ['-p', about], { encoding: 'utf8' }).trim().split(',')
  if (version.localeCompare(OLDEST, 'en', { numeric: true }) >= 0) return path
  // The next start tries again.
  rmSync(INSTALLED, { force: true })
  return fail(
    `Ombrel needs Node.js ${OLDEST} or later. This machine has ${version}, and none could be installed for it ` +
      `(${process.platform} ${process.arch}). Get one from https://nodejs.org and try again.`,
  )
}

function fail(reason) {
  console.error(reason)
  process.exit(1)
}
