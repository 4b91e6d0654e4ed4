// Which action items of a meeting are done. An item is known by the key of its words.

import { join } from 'node:path'
import { record } from '../../shared/untrusted.ts'
import { createHook } from '../foundation/hook.ts'
import { type StateFile, stateFile } from '../foundation/state-file.ts'
import { existingFolder, folderForId } from '../meetings/meeting-folders.ts'
import { forgetCommitment } from './commitment-nudges.ts'

const MAX_KEY_CHARS = 64

/** The user ticked or reopened an action item, on the meeting's page or by its to-do. */
export const actionTicked = createHook<[meetingId: string, key: string, checked: boolean]>()

/** The ticked items; the others are not in it. */
export function getActionState(id: string): Record<string, true> {
  return ticksIn(folderForId(id)).read().checked
}

export function setActionChecked(id: string, key: string, checked: boolean): void {
  const item = key.trim()
  if (!item || item.length > MAX_KEY_CHARS) throw new Error('invalid action item key')
  ticksIn(existingFolder(id)).change((state) => {
    if (checked) state.checked[item] = true
    else delete state.checked[item]
  })
  if (checked) forgetCommitment(id, item)
}

/** Gives the ticked items their new keys. */
export function moveTicks(id: string, keys: Map<string, string>): void {
  const ticks = ticksIn(folderForId(id))
  const ticked = Object.keys(ticks.read().checked)
  if (ticked.every((key) => (keys.get(key) ?? key) === key)) return
  ticks.write({ checked: Object.fromEntries(ticked.map((key) => [keys.get(key) ?? key, true])) })
}

function ticksIn(folder: string): StateFile<{ checked: Record<string, true> }> {
  return stateFile(
    () => join(folder, 'action-items.json'),
    ({ checked }) => {
      const ticked = Object.entries(record(checked)).filter(([, isTicked]) => isTicked === true)
      return { checked: Object.fromEntries(ticked) as Record<string, true> }
    },
  )
}
