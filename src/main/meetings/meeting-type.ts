import { join } from 'node:path'
import type { MeetingType } from '../../shared/contract/recording.ts'
import { errMsg } from '../../shared/text.ts'
import { onlyText, record } from '../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { delay } from '../foundation/delay.ts'
import { readJson } from '../foundation/read-text.ts'
import { existingFolder } from './meeting-folders.ts'

const RETRY_MS = 4000

/** Leaves the type where the minutes look for it. Without it the meeting is summarised as a general one. */
export async function storeMeetingType(id: string, type: MeetingType): Promise<void> {
  const store = async () => writeFileAtomicSync(fileIn(existingFolder(id)), JSON.stringify({ type }))
  await store()
    .catch(() => delay(RETRY_MS).then(store))
    .catch((error) => console.warn('[recording] the type of the meeting was not stored:', errMsg(error)))
}

/** Any text: the file may have been written by another version. */
export function storedMeetingType(folder: string): string | undefined {
  return onlyText(record(readJson(fileIn(folder))).type)
}

function fileIn(folder: string): string {
  return join(folder, 'meeting-type.json')
}
