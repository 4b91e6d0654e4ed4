import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { MeetingType } from '../../shared/contract/recording.ts'
import { delay } from '../foundation/delay.ts'
import { folderForId } from '../meetings/meeting-folders.ts'

const RETRY_MS = 4000

/** Leaves the type where the minutes look for it. Without it the meeting is summarised as a general one. */
export async function storeMeetingType(id: string, type: MeetingType): Promise<void> {
  const store = async () => {
    const folder = folderForId(id)
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'meeting-type.json'), JSON.stringify({ type }))
  }
  await store()
    .catch(() => delay(RETRY_MS).then(store))
    .catch(() => {})
}
