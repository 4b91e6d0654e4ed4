// Installs the packages of the project before `npm start` and `npm test`. This file has to run on the Node that the machine
// already has, because the project's own, newer Node is one of these packages.
const { execFileSync, spawnSync } = require('node:child_process')
const { copyFileSync, existsSync, rmSync, statSync, symlinkSync } = require('node:fs')
const { join, resolve } = require('node:path')
const { optionalDependencies: runtimes } = require('../package.json')

/** The oldest version of Node that runs Ombrel and its tests. An older one is enough to install the packages. */
const OLDEST = '24.22'
const LOCK = 'package-lock.json'
const INSTALLED = join('node_modules', '.package-lock.json')
const isWindows = process.platform === 'win32'
const NODE = isWindows ? 'node.exe' : 'node'
/** The folder in which the commands of the project look for Node. */
const PROGRAMS = join('node_modules', '.bin')
const RUNTIME = join(PROGRAMS, NODE)

process.chdir(join(__dirname, '..'))
if (!existsSync(INSTALLED) || statSync(INSTALLED).mtimeMs < statSync(LOCK).mtimeMs) install()
if (!runs(RUNTIME)) linkRuntime()

function install() {
  // With an older Node, npm would silently leave out some packages.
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

/** Links the Node that was installed as a package. npm does this itself only from version 11 on. */
function linkRuntime() {
  rmSync(RUNTIME, { force: true })
  const packaged = Object.keys(runtimes).map((name) => join('..', name, 'bin', NODE))
  const runtime = packaged.find((path) => runs(join(PROGRAMS, path))) ?? ownNode()
  if (isWindows) copyFileSync(resolve(PROGRAMS, runtime), RUNTIME)
  else symlinkSync(runtime, RUNTIME)
}

/** The Node of the machine, if it is new enough. Needed if npm could not install one for this kind of machine. */
function ownNode() {
  const about = '[process.versions.node, process.execPath].join()'
  const [version, path] = execFileSync('node', ['-p', about], { encoding: 'utf8' }).trim().split(',')
  if (version.localeCompare(OLDEST, 'en', { numeric: true }) >= 0) return path
  // Without this file, the next start tries the installation again.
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
