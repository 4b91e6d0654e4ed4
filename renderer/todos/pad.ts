// The to-dos behind the sticky pad. A change shows at once; when the core refuses it, the note is as it was.

import { create } from 'zustand'
import type { Todo } from '../../src/shared/contract/tasks.ts'
import { localDateStamp } from '../../src/shared/text.ts'
import { friendlyError } from '../app/error-text.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'

/** Outlives the pad, which is mounted with whatever screen holds it; null until the list first came. */
export const usePad = create<{ todos: Todo[] | null }>(() => ({ todos: null }))

/** Keeps the list up to date; answers the function that ends it. */
export function followTodos(): () => void {
  void load()
  return ombrel.todos.onChanged(load)
}

async function load() {
  const todos = await ombrel.todos.list().catch(() => usePad.getState().todos ?? [])
  usePad.setState({ todos })
}

/** Whether the core took the note; it shows once the core tells that the list has changed. */
export async function addNote(text: string): Promise<boolean> {
  try {
    await ombrel.todos.add(text)
    return true
  } catch (error) {
    showFailure(error, "Couldn't pin that note — try again.")
    return false
  }
}

export function editNote(todo: Todo, typed: string): void {
  const text = typed.trim()
  if (text && text !== todo.text) change(todo, { ...todo, text }, ombrel.todos.update(todo.id, text))
}

export function toggleNote(todo: Todo): void {
  const isDone = todo.doneAt !== undefined
  const toggled = { ...todo, doneAt: isDone ? undefined : Date.now() }
  change(todo, toggled, ombrel.todos.setDone(todo.id, !isDone))
}

export function moveNoteToToday(todo: Todo): void {
  const dueDate = localDateStamp()
  change(todo, { ...todo, dueDate }, ombrel.todos.setDue(todo.id, dueDate))
}

/** Turns the note into a reminder at its due time. */
export function remindOfNote(todo: Todo): void {
  change(todo, null, ombrel.todos.remind(todo.id))
}

export async function removeNote(todo: Todo): Promise<void> {
  const removal = ombrel.todos.delete(todo.id)
  change(todo, null, removal)
  const removed = await removal.catch(() => null)
  if (removed) showActionToast('Note removed', 'success', undoing(removed))
}

const undoing = (removed: Todo) => ({ label: 'Undo', run: () => void restoreNote(removed) })

async function restoreNote(removed: Todo): Promise<void> {
  try {
    await ombrel.todos.restore(removed)
  } catch (error) {
    const sentence = friendlyError(error, "Couldn't bring that note back — try again.")
    showActionToast(sentence, 'error', undoing(removed))
  }
}

function change(todo: Todo, changed: Todo | null, request: Promise<unknown>) {
  usePad.setState(({ todos }) => ({
    todos: (todos ?? []).flatMap((other) => (other.id !== todo.id ? other : (changed ?? []))),
  }))
  request.catch((error) => {
    putBack(todo)
    showFailure(error, "Couldn't change that note — try again.")
  })
}

/** In its place, or at the end when it was taken out: the core's next list brings the order back. */
function putBack(todo: Todo) {
  const todos = usePad.getState().todos ?? []
  const isThere = todos.some((other) => other.id === todo.id)
  usePad.setState({
    todos: isThere ? todos.map((other) => (other.id === todo.id ? todo : other)) : [...todos, todo],
  })
}
