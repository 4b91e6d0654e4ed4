// The memory that the user looks at, and their correction of it. A correction is stored when its editor is left, in whatever
// way. What the core could not store, or was not asked to before a crash, waits on this machine for the next look.

import { create } from 'zustand'
import type { MemoryEntry, MemoryMeta } from '../../../src/shared/contract/memory.ts'
import { mergeTexts } from '../../../src/shared/merge-texts.ts'
import { languageNow } from '../../app/interface-language.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast, showFailure, UNDO } from '../../app/toast.tsx'
import { type Edit, rememberEdits } from '../../app/unsaved-edits.ts'
import { ombrel } from '../../ombrel.ts'
import { forgetMemory } from './known-memories.ts'

interface Opened {
  memory: MemoryEntry | null
  /** null while the memory is only read. */
  edit: Edit | null
}

const CLOSED: Opened = { memory: null, edit: null }

export const useOpenMemory = create<Opened>(() => CLOSED)

const TEXTS = {
  en: {
    notRead: "Couldn't read this memory",
    saved: 'Saved',
    notSaved: "Couldn't save",
    discarded: 'Edit discarded',
  },
  zh: {
    notRead: '读不了这条记忆',
    saved: '已保存',
    notSaved: '没保存上',
    discarded: '已放弃修改',
  },
}
const texts = () => TEXTS[languageNow()]

const edits = rememberEdits<{ body: Edit }>('ombrel.memory.corrections')
/** Two accounts on one machine may have memories of the same name. */
const keyOf = ({ name }: { name: string }) => `${useApp.getState().identity.userId ?? ''}/${name}`
const correctionOf = (memory: { name: string }) => edits.unsavedEdits(keyOf(memory)).body ?? null

export async function openMemory(name: string): Promise<void> {
  try {
    const memory = await ombrel.bot.memoryRead(name)
    if (memory) useOpenMemory.setState({ memory, edit: correctionOf(memory) })
  } catch (error) {
    showFailure(error, texts().notRead)
  }
}

/** Opens the memory whose correction still waits. */
export function openUnsaved(memories: MemoryMeta[]): void {
  const waiting = memories.find(correctionOf)
  if (waiting && !useOpenMemory.getState().memory) void openMemory(waiting.name)
}

/** It may have changed elsewhere, or be gone. */
export async function rereadMemory(): Promise<void> {
  const { memory } = useOpenMemory.getState()
  if (!memory) return
  const now = await ombrel.bot.memoryRead(memory.name).catch(() => memory)
  const { memory: shown, edit } = useOpenMemory.getState()
  if (shown?.name === memory.name && !edit) useOpenMemory.setState({ memory: now })
}

export function correctMemory(): void {
  const { memory } = useOpenMemory.getState()
  if (memory) useOpenMemory.setState({ edit: { original: memory.body, text: memory.body } })
}

export function typeCorrection(text: string): void {
  const { memory, edit: before } = useOpenMemory.getState()
  if (!memory || !before) return
  const edit = { ...before, text }
  edits.keepEdits(keyOf(memory), { body: edit })
  useOpenMemory.setState({ edit })
}

/** What was typed can be brought back. */
export function discardCorrection(): void {
  const { memory, edit } = useOpenMemory.getState()
  if (!memory || !edit) return
  edits.forgetEdits(keyOf(memory))
  useOpenMemory.setState({ edit: null })
  if (edit.text === edit.original) return
  const bringBack = () => {
    edits.keepEdits(keyOf(memory), { body: edit })
    useOpenMemory.setState({ memory, edit })
  }
  showActionToast(texts().discarded, 'success', { label: UNDO[languageNow()], run: bringBack })
}

/** Shows the new text at once; the editor comes back with it when it can't be stored. */
export async function storeCorrection(): Promise<void> {
  const { memory, edit } = useOpenMemory.getState()
  if (!memory || !edit) return
  const isUnchanged = edit.text === edit.original
  useOpenMemory.setState({ memory: isUnchanged ? memory : { ...memory, body: edit.text }, edit: null })
  if (isUnchanged) return edits.forgetEdits(keyOf(memory))
  try {
    const takeBack = await store(memory.name, edit)
    edits.forgetEdits(keyOf(memory))
    showActionToast(texts().saved, 'success', takeBack && { label: UNDO[languageNow()], run: takeBack })
  } catch (error) {
    if (!useOpenMemory.getState().edit) useOpenMemory.setState({ memory, edit })
    showFailure(error, texts().notSaved)
  }
}

/**
 * Answers what takes it back: leaving the editor may not have meant to save. The memory may have got a further line meanwhile, or
 * be gone, and then this is something new to remember.
 */
async function store(name: string, { original, text }: Edit): Promise<(() => void) | undefined> {
  const now = await ombrel.bot.memoryRead(name)
  const saved = now && (await ombrel.bot.memoryUpdateBody(name, mergeTexts(original, text, now.body)))
  if (saved) return () => void putBack(now)
  if (text.trim()) await ombrel.bot.memoryRemember(text)
}

async function putBack({ name, body }: MemoryEntry): Promise<void> {
  await ombrel.bot.memoryUpdateBody(name, body).catch((error) => showFailure(error, texts().notSaved))
}

export function leaveMemory(): void {
  void storeCorrection()
  useOpenMemory.setState(CLOSED)
}

export function forgetOpenMemory(): void {
  const { memory } = useOpenMemory.getState()
  useOpenMemory.setState(CLOSED)
  // The list's row has the focus again by then, and hands it on to the next one.
  if (memory) setTimeout(() => forgetMemory(memory))
}
