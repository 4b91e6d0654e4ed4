// Edits the body of a page. Only "Save" stores the text in the page. Until then it is kept on this machine, also when the window
// shows something else. If another program or Ombrel itself changes the page in the meantime, both changes are merged.

import type { PagePlace, WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { mergeTexts } from '../../../src/shared/words/merge-texts.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast, showUndoToast } from '../../app/toast.tsx'
import type { Edit } from '../../app/unsaved-edits.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { draftOf, forgetDraft, keepDraft } from '../drafts.ts'
import { findPage } from '../knowledge-state.ts'
import { loadPages, useKnowledge } from '../known-pages.ts'
import { changeOpen, readText, showPage, shows, useOpenPage, whileSaving } from './page-state.ts'
import { readPage } from './page-text.ts'

const TEXTS = {
  en: {
    discarded: 'Edit discarded',
    merged: 'This page had changed meanwhile. It has both changes now.',
    notSaved: (title: string) => `Couldn't save “${title}”. Your text is kept in its editor.`,
    openPage: 'Open page',
    savedAnew: 'This page had been deleted meanwhile. Your text is a new one now.',
  },
  zh: {
    discarded: '已放弃修改',
    merged: '这个页面刚才也被别处改过，现在两边的修改都在。',
    notSaved: (title: string) => `没能保存「${title}」。你写的内容还在编辑框里。`,
    openPage: '打开页面',
    savedAnew: '这个页面刚才被删掉了，你写的内容已存成新页面。',
  },
}
const texts = () => TEXTS[languageNow()]

const open = () => useOpenPage.getState()

/** Splits a page into the blank lines after its front matter, which stay as they are, and the body that is edited. */
function bodyOf(text: string): { whole: string; blank: string; body: string } {
  const whole = readPage(text).body
  const [, blank = '', body = ''] = /^(\n*)(.*)$/s.exec(whole.replaceAll('\r\n', '\n'))!
  return { whole, blank, body }
}

/** The core stores every body with one line break at its end, so texts are compared in that form. */
const ended = (body: string) => `${body.trimEnd()}\n`

export function editBody(): void {
  const { text } = open()
  if (text === null) return
  const { body } = bodyOf(text)
  useOpenPage.setState({ draft: { original: body, text: body }, saveState: 'idle' })
}

export function typeBody(text: string): void {
  const { page, draft: before } = open()
  if (!page || !before) return
  const draft = { ...before, text }
  useOpenPage.setState({ draft })
  keepDraft(page, draft)
}

/** Returns the unsaved text of a page, whether or not the page is shown. */
function draftNow(page: PagePlace): Edit | null {
  return shows(page) ? open().draft : draftOf(page)
}

/** Closes the editor without saving. A toast offers to bring the text back. */
export function cancelBody(): void {
  const { page, draft, saveState } = open()
  if (!page || !draft || saveState === 'saving') return
  forgetDraft(page)
  useOpenPage.setState({ draft: null, saveState: 'idle' })
  if (draft.text === draft.original) return
  const bringBack = () => {
    const newer = draftNow(page)
    const text = newer ? mergeTexts(draft.original, draft.text, newer.text) : draft.text
    const both = { original: newer?.original ?? draft.original, text }
    keepDraft(page, both)
    if (shows(page)) useOpenPage.setState({ draft: both })
    else useApp.getState().openWikiPage(page.wiki, page.relPath)
  }
  showUndoToast(texts().discarded, { undo: bringBack })
}

type Versions = [original: string, mine: string, stored: string]

export async function saveBody(): Promise<void> {
  const { page, draft, saveState } = open()
  if (!page || !draft || saveState === 'saving') return
  const { wiki, relPath } = page
  useOpenPage.setState({ saveState: 'saving' })
  try {
    await whileSaving(async () => {
      const now = bodyOf((await ombrel.wiki.read({ wiki, relPath })).content)
      const [original, mine, stored] = [draft.original, draft.text, now.body].map(ended) as Versions
      const body = mergeTexts(original, mine, stored)
      if (body !== stored)
        await ombrel.wiki.writeBody({ wiki, relPath, body: now.blank + body, over: now.whole })
      if (body !== mine && mine !== original) showActionToast(texts().merged)
    })
  } catch {
    const present = await findAgain(page)
    if (!present) return saveAnew(page, draft)
    if (!samePage(present, page) && (shows(page) || shows(present))) {
      showPage(present)
      return saveBody()
    }
    changeOpen(page, { saveState: 'failed' })
    if (shows(page)) return
    const goBack = () => useApp.getState().openWikiPage(present.wiki, present.relPath)
    return showActionToast(texts().notSaved(page.title), 'error', { label: texts().openPage, run: goBack })
  }

  await readText(page)
  // If the user has typed more while the text was being saved, the editor stays open with the rest unsaved.
  const text = draftNow(page)?.text ?? draft.text
  const next = text === draft.text ? null : { original: draft.text, text }
  if (next) keepDraft(page, next)
  else forgetDraft(page)
  changeOpen(page, { draft: next, saveState: 'idle' })
  // The edit may have changed the title of the page.
  void loadPages()
}

/** Returns the page where it lies now, since another program may have renamed or moved it; nothing if it is deleted. */
async function findAgain(page: WikiPageMeta): Promise<WikiPageMeta | undefined> {
  await loadPages()
  const state = useKnowledge.getState()
  return state.hasFailed ? page : findPage(state, page)
}

/** Saves the text as a new page if another program has deleted the page during the edit. */
async function saveAnew({ wiki, relPath, title }: WikiPageMeta, { text }: Edit): Promise<void> {
  try {
    const place = { wiki, relPath: await ombrel.wiki.newPage({ wiki, title }) }
    await ombrel.wiki.writeBody({ ...place, body: text })
    forgetDraft({ wiki, relPath })
    useApp.getState().openWikiPage(place.wiki, place.relPath)
    showActionToast(texts().savedAnew)
  } catch {
    changeOpen({ wiki, relPath }, { saveState: 'failed' })
  }
}
