// The state of the dialog "Add knowledge", and what its buttons do. What the user has filled in stays until it has become a page,
// also when the dialog is closed.

import { create } from 'zustand'
import type { AiSessionRow } from '../../../src/shared/contract/ai.ts'
import type { IngestPhase } from '../../../src/shared/contract/wiki.ts'
import { COMMON_WIKI } from '../../../src/shared/knowledge/page-place.ts'
import { keepTyped } from '../../app/account-drafts.ts'
import { type ChosenDocument, chooseDocuments, whyNotAdded } from '../../app/chosen-documents.ts'
import { friendlyError } from '../../app/error-text.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { targetSpace } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import {
  type Addition,
  addEach,
  type Failure,
  fromFile,
  tellNotAdded,
  tellRefusals,
  whileAdding,
} from './adding.ts'
import { rememberPlace } from './show-added.ts'

export type Mode = 'file' | 'text' | 'ai'

export interface AddForm {
  isOpen: boolean
  mode: Mode
  documents: ChosenDocument[]
  title: string
  text: string
  /** The wiki in which the page is saved. */
  wiki: string
  /** What is being done for the new page; null while nothing is being added. */
  phase: IngestPhase | 'done' | null
  error: string | null
  /** Chats with other assistants that can be imported; null until they were looked for. */
  chats: AiSessionRow[] | null
  /** The id of the chat that is being imported. */
  importing: string | null
}

export const useAddForm = create<AddForm>(() => ({
  isOpen: false,
  mode: 'file',
  documents: [],
  title: '',
  text: '',
  wiki: COMMON_WIKI,
  phase: null,
  error: null,
  chats: null,
  importing: null,
}))

keepTyped('ombrel.knowledge.adding', useAddForm, ({ mode, title, text }) =>
  title || text ? { mode, title, text } : null,
)

const change = useAddForm.setState

export function openAddForm(): void {
  const isBusy = useAddForm.getState().phase !== null
  change({ isOpen: true, ...(!isBusy && { error: null, wiki: targetSpace(useKnowledge.getState().space) }) })
}

export const closeAddForm = () => change({ isOpen: false })

/** Chooses the documents among `files`. If there are other files too, the dialog says why they are refused. */
export async function pickDocuments(files: Iterable<File>): Promise<void> {
  const { documents, refusals } = await chooseDocuments(files)
  change({ error: refusals.join('\n') || null, ...(documents.length > 0 && { documents }) })
}

const TEXTS = {
  en: {
    notAdded: "Couldn't add that to Knowledge — try again.",
    noFile: 'Choose a file first.',
    noText: 'Paste or type some text first.',
    pastedText: 'pasted text',
    badExport: "Couldn't read that export — choose the conversations.json from the zip.",
    notImported: "Couldn't import that conversation — try again.",
  },
  zh: {
    notAdded: '没能加入知识库，请重试。',
    noFile: '请先选择文件。',
    noText: '请先粘贴或输入文字。',
    pastedText: '粘贴的文字',
    badExport: '读不出这个导出文件——请选择 zip 里的 conversations.json。',
    notImported: '没能导入这段对话，请重试。',
  },
}
const texts = () => TEXTS[languageNow()]

const DONE_SHOWN_MS = 700

export async function submit(): Promise<void> {
  const { phase, mode, wiki, documents, title, text } = useAddForm.getState()
  if (phase) return
  const additions = mode === 'file' ? documents.map(fromFile) : fromText(text, title.trim())
  if (additions.length === 0) {
    change({ error: mode === 'file' ? texts().noFile : texts().noText })
    return
  }

  change({ phase: 'extracting', error: null })
  const stopListening = ombrel.wiki.onIngestProgress((next) => change({ phase: next }))
  const showAdded = rememberPlace()
  const failures: Failure[] = []
  const added = await addEach(additions, wiki, (failed) => failures.push(failed))
  // The progress of another document that is still being added must not change this form.
  stopListening()
  if (failures.length > 0) {
    const hasFailed = ({ path }: ChosenDocument) =>
      failures.some(({ source }) => source.kind === 'file' && source.path === path)
    change({ phase: null, ...(mode === 'file' && { documents: documents.filter(hasFailed) }) })
    if (additions.length === 1) return showError(friendlyError(failures[0]!.error, texts().notAdded))
    const reasons = failures.map(({ name, error }) => whyNotAdded(name, error))
    return showErrors(reasons, () => tellNotAdded(failures.length, additions.length))
  }
  change({ phase: 'done' })
  if (useAddForm.getState().isOpen) await new Promise((resolve) => setTimeout(resolve, DONE_SHOWN_MS))
  // Only the fields that were used are cleared. The other tabs may be filled in for another page.
  change(mode === 'file' ? { documents: [] } : { title: '', text: '' })
  change({ isOpen: false, phase: null })
  await showAdded(added!)
}

function fromText(text: string, title: string): Addition[] {
  if (!text.trim()) return []
  return [{ name: title || texts().pastedText, source: { kind: 'text', text, ...(title && { title }) } }]
}

const showError = (sentence: string) => showErrors([sentence], () => showActionToast(sentence, 'error'))

/** Shows errors in the dialog. If the dialog is closed, they stand below the list of pages too, and `tell` shows a toast. */
function showErrors(sentences: string[], tell: () => void): void {
  change({ error: sentences.join('\n') })
  if (useAddForm.getState().isOpen) return
  tellRefusals(sentences)
  tell()
}

/** Looks for chats with Claude Code on this machine. Chats from an export stay listed. */
export async function findChats(): Promise<void> {
  const found = await ombrel.wiki.aiSessions().catch(() => null)
  change(({ chats }) => {
    const known = chats ?? []
    return { chats: found ? [...known.filter(({ tool }) => tool !== 'claude-code'), ...found] : known }
  })
}

export async function pickExport(): Promise<void> {
  change({ error: null })
  try {
    const exported = await ombrel.wiki.pickClaudeExport()
    change(({ chats }) => ({ chats: withChats(exported, chats ?? []) }))
  } catch {
    change({ error: texts().badExport })
  }
}

/** Puts the chats of an export first, in place of the same chats from an earlier export. */
function withChats(first: AiSessionRow[], others: AiSessionRow[]): AiSessionRow[] {
  return [...first, ...others.filter(({ id }) => !first.some((chat) => chat.id === id))]
}

export async function importChat({ id, title }: AiSessionRow): Promise<void> {
  if (useAddForm.getState().importing) return
  change({ importing: id, error: null })
  const showAdded = rememberPlace()
  try {
    const added = await whileAdding([title], () => ombrel.wiki.importAiSession(id))
    // The dialog stays open if the user is adding something else by now.
    change(({ isOpen, mode }) => ({ isOpen: isOpen && mode !== 'ai' }))
    await showAdded(added)
  } catch (error) {
    showError(friendlyError(error, texts().notImported))
  } finally {
    change({ importing: null })
  }
}
