// Ticking off what the user promised in meetings: the list changes at once and is put right when the core refuses.

import type { OpenAction } from '../../src/shared/contract/meetings.ts'
import { showActionToast, showUndoToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { useKnown } from './known.ts'

export async function markDone(item: OpenAction): Promise<void> {
  takeOut(item)
  try {
    await ombrel.meetings.setActionChecked(item.meetingId, item.key, true)
  } catch {
    putBack(item)
    showActionToast("Couldn't mark it done — try again.", 'error')
    return
  }
  showUndoToast('Marked done', { undo: () => reopen(item), refused: "Couldn't open it again — try again." })
}

async function reopen(item: OpenAction): Promise<void> {
  putBack(item)
  try {
    await ombrel.meetings.setActionChecked(item.meetingId, item.key, false)
  } catch (error) {
    takeOut(item)
    throw error
  }
}

const takeOut = (item: OpenAction) => change((items) => items.filter((other) => !isSame(other, item)))

// A reload may have brought it back in the meantime.
const putBack = (item: OpenAction) =>
  change((items) => (items.some((other) => isSame(other, item)) ? items : [item, ...items]))

const isSame = (one: OpenAction, other: OpenAction) =>
  one.meetingId === other.meetingId && one.key === other.key

const change = (how: (items: OpenAction[]) => OpenAction[]) =>
  useKnown.setState(({ commitments }) => ({ commitments: how(commitments ?? []) }))
