// Which action items of a meeting are done. An item is known by the key of its words.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { record } from '../../shared/untrusted.ts'
import { createHook } from '../foundation/hook.ts'
import { type StateFile, stateFile } from '../foundation/state-file.ts'
import { folderForId } from './meeting-folders.ts'

const MAX_KEY_CHARS = 64

/** The user ticked or reopened an action item, on the meeting's page or by its to-do. */
export const actionTicked = createHook<[meetingId: string, key: string, checked: boolean]>()

/** The ticked items; the others are not in it. */
export function getActionState(id: string): Record<string, true> {
  return ticksOf(id).read().checked
}

export function setActionChecked(id: string, key: string, checked: boolean): void {
  const item = key.trim()
  if (!item || item.length > MAX_KEY_CHARS) throw new Error('invalid action item key')
  if (!existsSync(join(folderForId(id), 'session.json'))) throw new Error('Meeting not found')
  ticksOf(id).change((state) => {
    if (checked) state.checked[item] = true
    else delete state.checked[item]
  })
}

function ticksOf(id: string): StateFile<{ checked: Record<string, true> }> {
  const path = join(folderForId(id), 'action-items.json')
  return stateFile(
    () => path,
    ({ checked }) => ({
      checked: Object.fromEntries(
        Object.entries(record(checked)).flatMap(([key, isTicked]) =>
          isTicked === true ? [[key, isTicked]] : [],
        ),
      ),
    }),
  )
}
