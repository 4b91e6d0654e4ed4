// Downloads the files of models from a hub. The name of a stored file is the SHA-1 of its address. An interrupted download
// continues where it stopped. A file is only used if it has the size and the checksum that the hub names.

import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream, existsSync } from 'node:fs'
import { mkdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { texts } from '../../../shared/untrusted.ts'
import { flush, writeFileAtomicSync } from '../../foundation/atomic-write.ts'
import { MODEL_HUB_URL } from '../../foundation/network/addresses.ts'
import { sizeOf } from '../../foundation/read-folder.ts'
import { readJson } from '../../foundation/read-text.ts'
import { modelsFolder } from './embedding-models.ts'

const CANT_FETCH = "The model for the search by meaning can't be fetched"

/** The hub has no such file. */
class NotOffered extends Error {}

type Report = (percent: number) => void

/**
 * Returns the path of a model's file, and downloads the file first if it is missing. If the hub doesn't have it, throws an
 * error, or stores an empty file when it isn't `needed`.
 */
export async function modelFile(
  repository: string,
  name: string,
  report: Report,
  { needed = true } = {},
): Promise<string> {
  const address = `${MODEL_HUB_URL}/${repository}/resolve/main/${name}`
  const kept = createHash('sha1').update(address).digest('hex')
  const path = join(modelsFolder(), kept)
  // Earlier versions could leave an empty file after a power cut.
  if (needed ? sizeOf(path) === 0 : !existsSync(path)) {
    await mkdir(modelsFolder(), { recursive: true })
    await download(address, path, report).catch((error) => {
      if (needed || !(error instanceof NotOffered)) throw error
      // So that no later start asks the hub again.
      writeFileAtomicSync(path, '')
    })
  }
  addToManifest(repository, kept)
  return path
}

/** Returns the path of the list of files that belong to a model. */
export function manifestPath(repository: string): string {
  return join(modelsFolder(), `${repository.replaceAll('/', '-')}.manifest.json`)
}

export function readManifest(repository: string): string[] {
  return texts(readJson(manifestPath(repository)))
}

function addToManifest(repository: string, kept: string): void {
  const files = readManifest(repository)
  if (!files.includes(kept)) writeFileAtomicSync(manifestPath(repository), JSON.stringify([...files, kept]))
}

async function download(address: string, path: string, report: Report): Promise<void> {
  const part = `${path}.part`
  const { size, sha256 } = await askAbout(address)
  const begun = size === null ? 0 : sizeOf(part)
  if (begun === 0 || begun < size!) await fetchRest(address, part, begun, size, report)
  const isRight = [null, sizeOf(part)].includes(size) && (!sha256 || (await sha256Of(part)) === sha256)
  if (isRight) {
    // Nobody looks into the file again once it has its name, and after a power cut it could be empty.
    await flush(part)
    return rename(part, path)
  }
  await rm(part)
  // Tries once more from the beginning: the first part may belong to an earlier version of the model.
  if (begun) return download(address, path, report)
  throw new Error(`${CANT_FETCH}: ${address} is not what the hub says it is.`)
}

/** What the hub says about a file. It has checksums for large files only. */
interface Offered {
  size: number | null
  sha256: string | null
}

const MAX_REDIRECTS = 5

/**
 * Asks the hub for size and checksum. The hub redirects requests for large files to another server, and names both in that
 * redirect.
 */
async function askAbout(address: string): Promise<Offered> {
  let url = address
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const { status, headers } = await ask(url, { method: 'HEAD', redirect: 'manual' })
    const next = headers.get('location')
    const isRedirect = status >= 300 && status < 400 && next !== null
    const size = headers.get('x-linked-size') ?? (isRedirect ? null : headers.get('content-length'))
    if (size !== null || !isRedirect) {
      const mark = headers.get('x-linked-etag') ?? headers.get('etag') ?? ''
      return { size: size === null ? null : Number(size), sha256: /[0-9a-f]{64}/.exec(mark)?.[0] ?? null }
    }
    url = new URL(next, url).href
  }
  throw new Error(`${CANT_FETCH}: ${address} leads nowhere.`)
}

/** Progress is reported this often, even if the percentage is the same: a thread that reports nothing counts as hung. */
const REPORT_MS = 1000

/** Downloads the rest of a file. Keeps what has arrived if it is interrupted, so that the next attempt can continue. */
async function fetchRest(
  address: string,
  part: string,
  begun: number,
  size: number | null,
  report: Report,
): Promise<void> {
  const answer = await ask(address, begun ? { headers: { range: `bytes=${begun}-` } } : {})
  // A server that doesn't support ranges sends the whole file again.
  const isRest = answer.status === 206
  let done = isRest ? begun : 0
  let reported = 0
  let hasBrokenOff = false

  async function* counted(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
    try {
      for await (const chunk of chunks) {
        done += chunk.length
        yield chunk
        if (!size || Date.now() - reported < REPORT_MS) continue
        reported = Date.now()
        report(Math.floor((100 * done) / size))
      }
    } catch {
      // The error is thrown later, since the file must first be closed with everything that has arrived.
      hasBrokenOff = true
    }
  }

  await pipeline(answer.body!, counted, createWriteStream(part, { flags: isRest ? 'a' : 'w' }))
  if (hasBrokenOff || (size && done < size)) {
    throw new Error(`${CANT_FETCH}: it broke off after ${done} of ${size ?? 'unknown'} bytes.`)
  }
  report(100)
}

/** The longest wait for the beginning of an answer. The file itself may take hours. */
const ANSWER_MS = 30_000

async function ask(url: string, init: RequestInit): Promise<Response> {
  const { host } = new URL(url)
  // A compressed answer would differ in length from the file.
  const headers = { 'accept-encoding': 'identity', ...init.headers }
  const patience = new AbortController()
  const timer = setTimeout(() => patience.abort(new Error(`${ANSWER_MS / 1000} seconds`)), ANSWER_MS)
  const answer = await fetch(url, { ...init, headers, signal: patience.signal })
    .catch((error: Error) => {
      const { code = error.message } = (error.cause ?? {}) as NodeJS.ErrnoException
      throw new Error(`${CANT_FETCH}: ${host} does not answer (${code}).`)
    })
    .finally(() => clearTimeout(timer))
  // The network of a hotel or an office may send its login page instead.
  const isPage = answer.ok && answer.headers.get('content-type')?.startsWith('text/html')
  if (answer.status < 400 && !isPage) return answer
  await answer.body?.cancel()
  const message = `${CANT_FETCH}: ${host} answers with ${isPage ? 'a web page' : `error ${answer.status}`}.`
  throw answer.status === 404 ? new NotOffered(message) : new Error(message)
}

async function sha256Of(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}
