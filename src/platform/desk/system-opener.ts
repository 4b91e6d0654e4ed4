// Opens files, folders and links in the programs that the system has for them.

import { dirname, resolve } from 'node:path'

/** Some openers run until the opened program ends. One that has run this long without an error has found its program. */
const OPENED_MS = 3000

/** Opens a file or folder. Returns the error text of the system; empty if there was no error. */
export function openPath(path: string): Promise<string> {
  // The path is made absolute, since a relative one that begins with "-" would be taken for an option.
  return open(resolve(path))
}

export function openAddress(url: string): Promise<string> {
  return open(new URL(url).href)
}

export function revealPath(path: string): Promise<string> {
  return process.platform === 'darwin' ? run('open', ['-R', resolve(path)]) : openPath(dirname(resolve(path)))
}

function open(target: string): Promise<string> {
  const opener = { darwin: 'open', win32: 'explorer' }[process.platform as string] ?? 'xdg-open'
  return run(opener, [target])
}

async function run(program: string, args: string[]): Promise<string> {
  // Loading this at the start would delay the first page.
  const { spawn } = await import('node:child_process')
  const opener = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'] })
  let complaint = ''
  opener.stderr.on('data', (chunk) => {
    complaint += chunk
  })
  return new Promise((done) => {
    const timer = setTimeout(() => done(''), OPENED_MS)
    opener.on('error', () => done(`This machine has no program "${program}" to open it.`))
    // The opener of Windows ends with 1 even if everything went well.
    opener.on('close', (code) =>
      done(
        code === 0 || process.platform === 'win32'
          ? ''
          : complaint.trim() || `Nothing here can open ${args.at(-1)}.`,
      ),
    )
    opener.on('close', () => clearTimeout(timer))
  })
}
