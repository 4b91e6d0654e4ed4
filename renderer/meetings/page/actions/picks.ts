// Adds action items of the meeting to the user's to-dos, and removes them again. An item that is a to-do is called a pick. Rows
// change at once, and again if the core answers something else.

import { inOrder } from '../../../app/late-answers.ts'
import { ombrel } from '../../../ombrel.ts'
import { languageNow } from '../../../ui/language.ts'
import { changePage, type Page, showSaveError, shows, usePage } from '../page-state.ts'

const FAILURES = {
  en: {
    notAdded: "Couldn't add that to To-dos — try again.",
    notRemoved: "Couldn't take that out of To-dos — try again.",
    notAllAdded: "Couldn't add them all to To-dos — try again.",
    notReopened: "Couldn't reopen that — try again.",
  },
  zh: {
    notAdded: '没能加到待办——再试一次。',
    notRemoved: '没能从待办里去掉——再试一次。',
    notAllAdded: '没能全部加到待办——再试一次。',
    notReopened: '没能标为未完成——再试一次。',
  },
}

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
    const { notAdded, notRemoved } = FAILURES[languageNow()]
    showSaveError(isWanted ? notAdded : notRemoved)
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
    if (shows(id)) showSaveError(FAILURES[languageNow()].notAllAdded)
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
    if (shows(id)) showSaveError(FAILURES[languageNow()].notReopened)
    return
  }
  if (shows(id)) await refreshPicks()
}
