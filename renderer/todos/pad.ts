// The to-dos that the pad shows as sticky notes, and what the user can do with them.

import type { Todo } from '../../src/shared/contract/todos.ts'
import { localDateStamp } from '../../src/shared/text.ts'
import { mergeTexts } from '../../src/shared/words/merge-texts.ts'
import { createKnownList } from '../app/known-list.ts'
import { showFailure, showUndoToast } from '../app/toast.tsx'
import type { Edit } from '../app/unsaved-edits.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { tellReminderSet } from './tell-reminder-set.ts'

const notes = createKnownList<Todo>(ombrel.todos)

export const usePad = notes.use
export const followTodos = notes.follow
export const loadTodos = notes.load

const TEXTS = {
  en: {
    notPinned: "Couldn't pin that note — try again.",
    done: 'Marked done',
    notChanged: "Couldn't change that note — try again.",
    removed: 'Note removed',
    notRestored: "Couldn't bring that note back — try again.",
  },
  zh: {
    notPinned: '没能贴上便签，再试一次。',
    done: '已完成',
    notChanged: '没能修改便签，再试一次。',
    removed: '便签已移除',
    notRestored: '没能恢复便签，再试一次。',
  },
}

const texts = () => TEXTS[languageNow()]

/** Returns whether the core has stored the note. The pad shows it as soon as the core reports that the list has changed. */
export async function addNote(text: string): Promise<boolean> {
  try {
    await ombrel.todos.add(text)
    return true
  } catch (error) {
    showFailure(error, texts().notPinned)
    return false
  }
}

/**
 * Returns false if the core refused the edit. The note may have changed since its editor was opened (in another window, on the phone
 * or by the assistant), so the typed text is merged with the current one.
 */
export async function editNote(todo: Todo, edit: Edit): Promise<boolean> {
  const typed = edit.text.trim()
  const text = typed && mergeTexts(edit.original, typed, todo.text)
  if (!text || text === todo.text) return true
  return change(todo, { ...todo, text }, ombrel.todos.update(todo.id, text))
}

export function toggleNote(todo: Todo): void {
  const isDone = todo.doneAt !== undefined
  const toggled = { ...todo, doneAt: isDone ? undefined : Date.now() }
  void change(todo, toggled, ombrel.todos.setDone(todo.id, !isDone))
}

/** For places that only show open notes: there the note disappears, so a toast offers an undo. */
export async function tickOffNote(todo: Todo): Promise<void> {
  const done = { ...todo, doneAt: Date.now() }
  if (await change(todo, done, ombrel.todos.setDone(todo.id, true)))
    showUndoToast(texts().done, { undo: () => toggleNote(done) })
}

export function moveNoteToToday(todo: Todo): void {
  const dueDate = localDateStamp()
  void change(todo, { ...todo, dueDate }, ombrel.todos.setDue(todo.id, dueDate))
}

/** Turns the note into a reminder at its due time. */
export async function remindOfNote(todo: Todo): Promise<void> {
  const request = ombrel.todos.remind(todo.id)
  void change(todo, null, request)
  const at = await request.catch(() => null)
  if (at) tellReminderSet(at)
}

export function removeNote(todo: Todo): Promise<void> {
  const { removed, notChanged, notRestored } = texts()
  return notes.remove(todo, ombrel.todos.delete(todo.id), {
    done: removed,
    refused: notChanged,
    notRestored,
  })
}

function change(todo: Todo, changed: Todo | null, request: Promise<unknown>): Promise<boolean> {
  return notes.change(todo, changed, request, texts().notChanged)
}
