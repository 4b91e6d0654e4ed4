// The memory that is open in the drawer, and the user's correction of it. A correction is stored when the user leaves the editor
// in any way. If it could not be stored, for instance because of a crash, it is kept in the browser's storage and comes back when
// the drawer opens again.

import { create } from 'zustand'
import type { MemoryEntry } from '../../../src/shared/contract/bot-memory.ts'
import { rememberDrafts } from '../../app/account-drafts.ts'
import { newestOnly } from '../../app/late-answers.ts'
import { showActionToast, showFailure, showUndoToast } from '../../app/toast.tsx'
import type { Edit } from '../../app/unsaved-edits.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { forgetMemory } from './known-memories.ts'

interface Correction {
  memory: MemoryEntry
  edit: Edit
}

interface Opened {
  memory: MemoryEntry | null
  /** The text in the editor; null while the editor is closed. */
  edit: Edit | null
}

const CLOSED: Opened = { memory: null, edit: null }

export const useOpenMemory = create<Opened>(() => CLOSED)

const TEXTS = {
  en: {
    notRead: "Couldn't read this memory",
    saved: 'Saved',
    merged: 'This memory had changed meanwhile. It has both changes now.',
    notSaved: "Couldn't save",
    notRestored: "Couldn't bring the memory back — try again.",
    discarded: 'Edit discarded',
  },
  zh: {
    notRead: '读不了这条记忆',
    saved: '已保存',
    merged: '这条记忆刚才也有改动，两边的修改都保留了',
    notSaved: '没保存上',
    notRestored: '没能恢复，再试一次',
    discarded: '已放弃修改',
  },
}
const texts = () => TEXTS[languageNow()]

/** Corrections that are not stored yet, by the name of their memory. */
const corrections = rememberDrafts<Record<string, Correction>>('ombrel.memory.corrections')

function keep({ memory, edit }: Correction): void {
  // An unchanged text needn't be kept.
  if (edit.text === edit.original) corrections.forget([memory.name])
  else corrections.keep({ [memory.name]: { memory, edit } })
}

const beginOpening = newestOnly()

export async function openMemory(name: string): Promise<void> {
  const isNewest = beginOpening()
  try {
    const memory = await ombrel.bot.memoryRead(name)
    if (memory && isNewest())
      useOpenMemory.setState({ memory, edit: corrections.unsaved()[name]?.edit ?? null })
  } catch (error) {
    showFailure(error, texts().notRead)
  }
}

/** Opens the memory with a correction that is not stored yet, if there is one. The memory itself may have been deleted. */
export async function openUnsaved(): Promise<void> {
  const [waiting] = Object.values(corrections.unsaved())
  if (!waiting) return
  const memory = await ombrel.bot.memoryRead(waiting.memory.name).catch(() => null)
  if (!useOpenMemory.getState().memory) {
    useOpenMemory.setState({ memory: memory ?? waiting.memory, edit: waiting.edit })
  }
}

/** Loads the open memory again, because it may have been changed or deleted elsewhere. The text in the editor stays. */
export async function rereadMemory(): Promise<void> {
  const { memory } = useOpenMemory.getState()
  if (!memory) return
  const now = await ombrel.bot.memoryRead(memory.name).catch(() => memory)
  const { memory: shown, edit } = useOpenMemory.getState()
  if (shown?.name === memory.name && (now || !edit)) useOpenMemory.setState({ memory: now })
}

export function correctMemory(): void {
  const { memory } = useOpenMemory.getState()
  if (memory) useOpenMemory.setState({ edit: { original: memory.body, text: memory.body } })
}

export function typeCorrection(text: string): void {
  const { memory, edit: before } = useOpenMemory.getState()
  if (!memory || !before) return
  const edit = { ...before, text }
  keep({ memory, edit })
  useOpenMemory.setState({ edit })
}

/** Closes the editor without storing. A toast offers to bring the text back. */
export function discardCorrection(): void {
  const { memory, edit } = useOpenMemory.getState()
  if (!memory || !edit) return
  corrections.forget([memory.name])
  useOpenMemory.setState({ edit: null })
  if (edit.text === edit.original) return
  const bringBack = () => {
    keep({ memory, edit })
    useOpenMemory.setState({ memory, edit })
  }
  showUndoToast(texts().discarded, { undo: bringBack })
}

/** Closes the editor and stores the correction. If that fails, the editor opens again with the text. */
export async function storeCorrection(): Promise<void> {
  const { memory, edit } = useOpenMemory.getState()
  if (!memory || !edit) return
  const isUnchanged = edit.text === edit.original
  useOpenMemory.setState({ memory: isUnchanged ? memory : { ...memory, body: edit.text }, edit: null })
  if (isUnchanged) return
  try {
    await store({ memory, edit })
    corrections.forget([memory.name])
  } catch (error) {
    if (!useOpenMemory.getState().edit) useOpenMemory.setState({ memory, edit })
    showFailure(error, texts().notSaved)
  }
}

async function store({ memory, edit: { original, text } }: Correction): Promise<void> {
  const saved = await ombrel.bot.memoryUpdateBody(memory.name, text, original)
  if (!saved) {
    // The memory was deleted in the meantime, so the text becomes a new one.
    if (text.trim()) await ombrel.bot.memoryRemember(text)
    return showActionToast(texts().saved)
  }
  // The user may have left the editor without wanting to save, so this can be undone.
  showUndoToast(saved.body === text.trim() ? texts().saved : texts().merged, {
    undo: () => ombrel.bot.memoryRestore(saved.before),
    refused: texts().notRestored,
  })
}

export function leaveMemory(): void {
  beginOpening()
  void storeCorrection()
  useOpenMemory.setState(CLOSED)
}

export function forgetOpenMemory(): void {
  const { memory } = useOpenMemory.getState()
  useOpenMemory.setState(CLOSED)
  // Wait until the row in the list has the focus again. When the row disappears, the focus then goes to the next one.
  if (memory) setTimeout(() => forgetMemory(memory))
}
