// Downloads and decrypts the files of an item in the mailbox. A recording can be large, so it is decrypted and written
// in pieces.

import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { decryptArriving } from '../account/sync-envelope.ts'
import { flush } from '../foundation/atomic-write.ts'
import { delay } from '../foundation/delay.ts'
import { gatewayDownload } from '../gateway/gateway.ts'
import { UNFINISHED } from '../meetings/meeting-folders.ts'
import { filesToFetch, type MailboxItem, type PhoneItem } from './phone-item.ts'

/** The limit is on silence and not on the whole download, which may take hours on a slow network. */
const LONGEST_SILENCE_MS = 60_000

/** For a file that the gateway refuses for the moment (HTTP 429): the number of retries, and the pauses before them. */
const RETRIES = 4
const LONGEST_WAIT_S = 60
const USUAL_WAIT_S = 15

/** An item with the key that decrypts its files. */
export type WithKey<Item extends MailboxItem> = Item & { key: Buffer }

export async function fetchText(item: WithKey<MailboxItem>, name: string): Promise<string> {
  return text(await fetchFile(item, name))
}

async function fetchFile(
  { kind, id, key }: WithKey<MailboxItem>,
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
  // A web page comes from a filter or a sign-in page on the way. Without this check, the upload would count as
  // unreadable.
  if (response.headers.get('content-type')?.startsWith('text/html')) {
    await response.body.cancel()
    throw new Error(`${name}: a page came in its place`)
  }
  return decryptArriving(response.body, name, key)
}

/**
 * Downloads all files of an item into a temporary folder beside `folder`, and returns its path. The caller then renames
 * it, so `folder` never exists with only a part of the files. `arrived` is called after each file. If a file fails, the
 * temporary folder is deleted.
 */
export async function downloadFiles(
  item: WithKey<PhoneItem>,
  folder: string,
  arrived: (name: string, path: string) => void = () => {},
): Promise<string> {
  const staging = folder + UNFINISHED
  // An earlier attempt may have left incomplete files.
  await rm(staging, { recursive: true, force: true })
  try {
    await mkdir(staging, { recursive: true })
    for (const name of filesToFetch(item)) {
      const path = join(staging, name)
      // `flush` makes sure that the file survives a power failure, since the copy on the gateway is deleted afterwards.
      await writeFile(path, await fetchFile(item, name), { flush: true })
      arrived(name, path)
    }
    await flush(staging)
    return staging
  } catch (error) {
    await rm(staging, { recursive: true, force: true })
    throw error
  }
}
