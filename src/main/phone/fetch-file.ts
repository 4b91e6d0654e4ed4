// Fetches the sealed files of an item. A recording goes from the network through the key to the disk in pieces, and never
// lies in memory whole.

import { mkdir, open, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { decryptArriving } from '../account/sync-envelope.ts'
import { delay } from '../foundation/delay.ts'
import { gatewayDownload } from '../gateway/gateway.ts'
import { UNFINISHED } from '../meetings/meeting-folders.ts'
import { filesToFetch, type MailboxItem, type PhoneItem } from './phone-item.ts'

/** A recording of hours may take hours on a slow network. */
const LONGEST_SILENCE_MS = 60_000

/** How often a file is asked for again that the gateway puts off, and how long at most and usually until then. */
const RETRIES = 4
const LONGEST_WAIT_S = 60
const USUAL_WAIT_S = 15

/** An item with the key that opens it. */
export type Opened<Item extends MailboxItem> = Item & { key: Buffer }

export async function fetchText(item: Opened<MailboxItem>, name: string): Promise<string> {
  return text(await fetchFile(item, name))
}

async function fetchFile(
  { kind, id, key }: Opened<MailboxItem>,
  name: string,
): Promise<AsyncIterable<Buffer>> {
  const ask = () => gatewayDownload(`/v1/sync/${kind}/${id}/${name}`, LONGEST_SILENCE_MS)
  let response = await ask()
  for (let retries = 0; response.status === 429 && retries < RETRIES; retries++) {
    await response.body?.cancel()
    const wanted = Number(response.headers.get('retry-after'))
    await delay((wanted > 0 ? Math.min(wanted, LONGEST_WAIT_S) : USUAL_WAIT_S) * 1000)
    response = await ask()
  }
  if (!response.ok || !response.body) {
    await response.body?.cancel()
    throw new Error(`${name} HTTP ${response.status}`)
  }
  // A filter on the way says nothing about the upload, which would count as unreadable.
  if (response.headers.get('content-type')?.startsWith('text/html')) {
    await response.body.cancel()
    throw new Error(`${name}: a page came in its place`)
  }
  return decryptArriving(response.body, name, key)
}

/**
 * Fetches all files of an item into a folder beside the one that they are meant for, and answers its path. `arrived` sees
 * each file once it is there. When anything fails, nothing is left.
 */
export async function stageFiles(
  item: Opened<PhoneItem>,
  folder: string,
  arrived: (name: string, path: string) => void = () => {},
): Promise<string> {
  const staging = folder + UNFINISHED
  // What an earlier try left may be half a file.
  await rm(staging, { recursive: true, force: true })
  try {
    await mkdir(staging, { recursive: true })
    for (const name of filesToFetch(item)) {
      const path = join(staging, name)
      // The phone's own copy is gone soon: this one has to outlive a power cut.
      await writeFile(path, await fetchFile(item, name), { flush: true })
      arrived(name, path)
    }
    await keepNames(staging)
    return staging
  } catch (error) {
    await rm(staging, { recursive: true, force: true })
    throw error
  }
}

/** Has the system write down which files a folder holds; not every system can be asked to. */
export async function keepNames(folder: string): Promise<void> {
  const opened = await open(folder).catch(() => null)
  await opened?.sync().catch(() => {})
  await opened?.close()
}
