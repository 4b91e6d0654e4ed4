import { join } from 'node:path'
import type { MeetingType } from '../../shared/contract/recording.ts'
import { errMsg } from '../../shared/text.ts'
import { onlyText, record } from '../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { delay } from '../foundation/delay.ts'
import { readJson } from '../foundation/read-text.ts'
import { existingFolder } from './meeting-folders.ts'

const RETRY_MS = 4000

/**
 * Stores the type of a meeting, which decides how its summary is written. Without a type, it is written as for a
 * general meeting.
 */
export async function storeMeetingType(id: string, type: MeetingType): Promise<void> {
  const store = async () => writeFileAtomicSync(fileIn(existingFolder(id)), JSON.stringify({ type }))
  await store()
    .catch(() => delay(RETRY_MS).then(store))
    .catch((error) => console.warn('[recording] the type of the meeting was not stored:', errMsg(error)))
}

/** Returns the stored type. It can be any text, since another version may have written the file. */
export function storedMeetingType(folder: string): string | undefined {
  return onlyText(record(readJson(fileIn(folder))).type)
}

function fileIn(folder: string): string {
  return join(folder, 'meeting-type.json')
}
