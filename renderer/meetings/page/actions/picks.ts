// Adds action items of the meeting to the user's to-dos, and removes them again. An item that is a to-do is called a pick. Rows
// change at once, and again if the core answers something else.

import { inOrder } from '../../../app/late-answers.ts'
import { ombrel } from '../../../ombrel.ts'
import { changePage, type Page, showSaveError, shows, usePage } from '../page-state.ts'

/** Returns the keys of the items that were ticked off here, or finished in the user's to-dos. */
export function doneItems({ checkedItems, picks }: Pick<Page, 'checkedItems' | 'picks'>): Set<string> {
  const donePicks = Object.keys(picks).filter((key) => picks[key]!.done)
  return new Set([...Object.keys(checkedItems), ...donePicks])
}

/** Whether an item is a to-do, or is just becoming one. */
export function isPicked({ picks, wantedPicks }: Pick<Page, 'picks' | 'wantedPicks'>, key: string): boolean {
  return wantedPicks[key] ?? key in picks
}

const begin = inOrder()

export async function refreshPicks(): Promise<void> {
  const { id } = usePage.getState()
  if (!id) return
  const isInOrder = begin()
  const answer = await ombrel.meetings.actionPicks(id).catch(() => null)
  if (answer && isInOrder()) changePage(id, { checkedItems: answer.checked, picks: answer.todos })
}

export async function togglePick(key: string): Promise<void> {
  const { id, picks, wantedPicks } = usePage.getState()
  if (!id || key in wantedPicks) return
  const isWanted = !(key in picks)
  usePage.setState({ wantedPicks: { ...wantedPicks, [key]: isWanted } })
  try {
    if (isWanted) await ombrel.meetings.addActionTodo(id, key)
    else await ombrel.meetings.removeActionTodo(id, key)
    if (!shows(id)) return
    usePage.setState(({ picks: { [key]: _, ...others } }) => ({
      picks: isWanted ? { ...others, [key]: { id: '', done: false } } : others,
    }))
    await refreshPicks()
  } catch {
    if (!shows(id)) return
    showSaveError(
      isWanted ? "Couldn't add that to To-dos — try again." : "Couldn't take that out of To-dos — try again.",
    )
  } finally {
    if (shows(id)) usePage.setState(({ wantedPicks: { [key]: _, ...others } }) => ({ wantedPicks: others }))
  }
}

/** Adds several items one after the other, so that the to-dos are in the same order. */
export async function pickAll(keys: string[]): Promise<void> {
  const { id, isPickingAll } = usePage.getState()
  if (!id || isPickingAll) return
  usePage.setState({ isPickingAll: true })
  try {
    for (const key of keys) await ombrel.meetings.addActionTodo(id, key)
  } catch {
    if (shows(id)) showSaveError("Couldn't add them all to To-dos — try again.")
  }
  if (!shows(id)) return
  usePage.setState({ isPickingAll: false })
  await refreshPicks()
}

/** Opens an item again that was done. */
export async function reopen(key: string): Promise<void> {
  const { id } = usePage.getState()
  if (!id) return
  try {
    await ombrel.meetings.setActionChecked(id, key, false)
  } catch {
    if (shows(id)) showSaveError("Couldn't reopen that — try again.")
    return
  }
  if (shows(id)) await refreshPicks()
}
