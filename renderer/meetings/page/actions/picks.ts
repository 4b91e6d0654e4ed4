// Making the meeting's action items into to-dos, and taking them out again. A row changes at once; what the core answers
// holds in the end.

import { inOrder } from '../../../app/late-answers.ts'
import { ombrel } from '../../../ombrel.ts'
import { changePage, flagSaveError, type Page, shows, usePage } from '../page-state.ts'

/** Ticked off, or done on the user's own list. */
export function doneItems({ checkedItems, picks }: Pick<Page, 'checkedItems' | 'picks'>): Set<string> {
  const donePicks = Object.keys(picks).filter((key) => picks[key]!.done)
  return new Set([...Object.keys(checkedItems), ...donePicks])
}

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
    flagSaveError(
      isWanted ? "Couldn't add that to To-dos — try again." : "Couldn't take that out of To-dos — try again.",
    )
  } finally {
    if (shows(id)) usePage.setState(({ wantedPicks: { [key]: _, ...others } }) => ({ wantedPicks: others }))
  }
}

/** One after the other, so that the to-dos stand in the order of the list. */
export async function pickAll(keys: string[]): Promise<void> {
  const { id, isPickingAll } = usePage.getState()
  if (!id || isPickingAll) return
  usePage.setState({ isPickingAll: true })
  try {
    for (const key of keys) await ombrel.meetings.addActionTodo(id, key)
  } catch {
    if (shows(id)) flagSaveError("Couldn't add them all to To-dos — try again.")
  }
  if (!shows(id)) return
  usePage.setState({ isPickingAll: false })
  await refreshPicks()
}

/** Makes an item open again that was ticked off or done. */
export async function reopen(key: string): Promise<void> {
  const { id } = usePage.getState()
  if (!id) return
  try {
    await ombrel.meetings.setActionChecked(id, key, false)
  } catch {
    if (shows(id)) flagSaveError("Couldn't reopen that — try again.")
    return
  }
  if (shows(id)) await refreshPicks()
}
