// The action items in the summaries of meetings. The user ticks them, and picks those that become to-dos. Home lists them only for
// meetings from before items could be picked (`legacy`).

import { randomUUID } from 'node:crypto'
import type { ActionPicks, MeetingListItem, OpenAction, PickedTodo } from '../../shared/contract/meetings.ts'
import type { Todo } from '../../shared/contract/todos.ts'
import { eventLocalDate } from '../../shared/dates/event-times.ts'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { isLive } from '../../shared/meetings/meeting-status.ts'
import { stripAnchors } from '../../shared/meetings/summary-anchors.ts'
import { localDateStamp } from '../../shared/text.ts'
import { readSetting, tryChangeSettings } from '../foundation/settings.ts'
import { folderForId, readSession } from '../meetings/meeting-folders.ts'
import { listMeetings, readListItem } from '../meetings/meeting-store.ts'
import { resolveSummary } from '../meetings/summary/summary-source.ts'
import { actionTicked, getActionState, setActionChecked, updateTickKeys } from './action-ticks.ts'
import { mutedCommitmentKeys, nudgeKey, updateNudgeKeys } from './commitment-nudges.ts'
import { addTodoWithId, deleteTodo, listTodos, savePhoneId, setTodoDone, updateTodoKeys } from './todos.ts'

interface ActionItemRow extends OpenAction {
  /** Whether the item or its to-do is ticked. */
  done: boolean
  /** Whether the meeting is from before items could be picked. */
  legacy: boolean
  /** The to-do that was made from it. */
  todoId?: string
}

/** Returns all action items of the latest meetings, done ones included. */
export async function listActionItems(limitMeetings = 40): Promise<ActionItemRow[]> {
  const items: ActionItemRow[] = []
  for await (const item of actionItems(limitMeetings)) items.push(item)
  return items
}

/**
 * Returns what the user still has to do from the latest meetings, without items that the assistant has mentioned too
 * often, unless they are wanted `withMuted`. `picked: false` returns only those for Home, which shows the to-dos beside them.
 */
export async function listOpenActions(
  limitMeetings = 12,
  maxItems = 10,
  { picked = true, withMuted = false } = {},
): Promise<OpenAction[]> {
  const open: OpenAction[] = []
  const muted = withMuted ? new Set() : mutedCommitmentKeys()
  for await (const { done, legacy, todoId, ...action } of actionItems(limitMeetings)) {
    if (open.length >= maxItems) break
    const isWanted = picked || (legacy && !todoId)
    if (!done && isWanted && !muted.has(nudgeKey(action))) open.push(action)
  }
  return open
}

/** The title of a meeting and its day, from which "tomorrow" and "by Friday" count in its action items. */
export function titleAndDay(title: string, startedAt = ''): string {
  const start = eventLocalDate(startedAt)
  return start ? `${title}, ${localDateStamp(start)}` : title
}

async function* actionItems(limitMeetings: number): AsyncGenerator<ActionItemRow> {
  const todos = listTodos()
  const since = actionPickSince()
  for (const meeting of await listMeetings(limitMeetings)) {
    if (isLive(meeting)) continue
    const { actionItems: items } = resolveSummary(meeting.id, meeting.wiki)
    const ticked = items.length > 0 ? getActionState(meeting.id) : {}
    for (const item of items) {
      const key = itemKey(item)
      const todo = todos.find(isMadeFrom(meeting.id, key))
      yield {
        meetingId: meeting.id,
        meetingTitle: meeting.title,
        startedAt: meeting.startedAt,
        text: stripAnchors(item).trim(),
        key,
        done: Boolean(ticked[key] || todo?.doneAt),
        legacy: isLegacy(meeting.startedAt, since),
        ...(todo && { todoId: todo.id }),
      }
    }
  }
}

function isMadeFrom(meetingId: string, key: string): (todo: Todo) => boolean {
  return (todo) => todo.meetingId === meetingId && todo.actionKey === key
}

/** Returns since when the user picks which action items become to-dos: the moment when this was first asked. */
export function actionPickSince(): number {
  const since = readSetting('actionPickSince')
  if (since > 0) return since
  const now = Date.now()
  tryChangeSettings({ actionPickSince: now })
  return now
}

function isLegacy(startedAt: string | undefined, since: number): boolean {
  return Date.parse(startedAt ?? '') < since
}

/** Returns which action items of one meeting are ticked and which have become to-dos. */
export function getActionPicks(id: string): ActionPicks {
  const todos: Record<string, PickedTodo> = {}
  for (const { id: todoId, meetingId, actionKey, doneAt } of listTodos()) {
    if (meetingId === id && actionKey) todos[actionKey] = { id: todoId, done: Boolean(doneAt) }
  }
  const startedAt = readSession(folderForId(id))?.started_at
  return { checked: getActionState(id), todos, legacy: isLegacy(startedAt, actionPickSince()) }
}

/** Ticks an action item or removes the tick, and does the same with its to-do. `at` is as for `setActionChecked`. */
export function tickActionItem(id: string, key: string, checked: boolean, at = Date.now()): void {
  setActionChecked(id, key, checked, at)
  const todo = listTodos().find(isMadeFrom(id, key))
  // `setTodoDone` emits `actionTicked` too.
  if (todo && Boolean(todo.doneAt) !== checked) setTodoDone(todo.id, checked, at)
  else actionTicked.emit(id, key, checked)
}

// Picks run one after the other, so that an item that is picked twice at once gets only one to-do. This happens with a
// double click, or when the user picks it on the phone and here.
let lastPick: Promise<unknown> = Promise.resolve()

function afterOtherPicks<Result>(pick: () => Result | Promise<Result>): Promise<Result> {
  const run = lastPick.then(pick)
  lastPick = run.catch(() => {})
  return run
}

interface PickOptions {
  /** The text and the title to use when the summary no longer has the item. */
  fallback?: { text?: string; title?: string }
  /** The id that the phone has given the to-do. */
  todoId?: string
  /** When the item was picked, if not now. */
  at?: number
}

/** Makes a to-do of a line in the summary, or returns the one that was already made of it. */
export function addActionTodo(id: string, key: string, options: PickOptions = {}): Promise<Todo | null> {
  return afterOtherPicks(async () => {
    const { fallback, todoId = randomUUID(), at } = options
    const picked = listTodos().find(isMadeFrom(id, key))
    if (picked) return options.todoId ? savePhoneId(picked.id, options.todoId) : picked
    const meeting = await readListItem(id, folderForId(id))
    const text = (meeting && lineOf(meeting, key)) || fallback?.text
    if (!text?.trim()) throw new Error('Action item not found')
    const saidAt = Date.parse(meeting?.startedAt ?? '') || undefined
    const link = { meetingId: id, actionKey: key, saidAt }
    return addTodoWithId(todoId, text, at, meeting?.title || fallback?.title, link)
  })
}

function lineOf({ id, wiki }: MeetingListItem, key: string): string | undefined {
  const { actionItems, waitingOn, followUps } = resolveSummary(id, wiki)
  const line = [...actionItems, ...waitingOn, ...followUps].find((item) => itemKey(item) === key)
  return line && stripAnchors(line).trim()
}

export function removeActionTodo(id: string, key: string): Promise<void> {
  return afterOtherPicks(() => {
    const picked = listTodos().find(isMadeFrom(id, key))
    if (picked) deleteTodo(picked.id)
  })
}

/**
 * Keeps ticks, to-dos and counts of reminders with action items that were reworded because a person was renamed. `keys`
 * has the new key for each old one, since the key of an item is made of its words.
 */
export function updateActionKeys(meetingId: string, keys: Map<string, string>): void {
  updateTickKeys(meetingId, keys)
  updateTodoKeys(meetingId, keys)
  updateNudgeKeys(meetingId, keys)
}
