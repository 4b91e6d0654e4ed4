// What the user can do with pages and spaces from the list: create, rename, move, copy and delete.

import { create } from 'zustand'
import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { showActionToast, showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { stopSharingIfWanted } from '../../sharing/stop-sharing.ts'
import { changePage, removePage, showSpace, targetSpace } from '../knowledge-state.ts'
import { loadPages, useKnowledge } from '../known-pages.ts'
import { openPlace } from '../navigation.ts'
import { forgetDraft, moveDraft } from '../page/drafts.ts'
import { startWriting } from '../page/page-state.ts'
import { displayTitle } from '../page-kinds.ts'

interface PageActions {
  /** The page that is being renamed. */
  renaming: WikiPageMeta | null
  /** The page that is deleted once the user confirms it. */
  askedToDelete: WikiPageMeta | null
  isDeleting: boolean
}

export const usePageActions = create<PageActions>(() => ({
  renaming: null,
  askedToDelete: null,
  isDeleting: false,
}))

export async function renamePage(page: WikiPageMeta, typed: string): Promise<void> {
  usePageActions.setState({ renaming: null })
  const title = typed.trim()
  // The field begins with the title that the list displays, which can differ from the stored one in its capitals.
  if (!title || title === page.title || title === displayTitle(page)) return
  const show = (shown: string) => useKnowledge.setState((state) => changePage(state, page, { title: shown }))
  show(title)
  try {
    await ombrel.wiki.rename({ wiki: page.wiki, relPath: page.relPath, title })
  } catch (error) {
    show(page.title)
    showFailure(error, "Couldn't rename that page")
  }
  await loadPages()
}

export async function movePage(page: WikiPageMeta, toWiki: string): Promise<void> {
  try {
    const place = await ombrel.wiki.move({ wiki: page.wiki, relPath: page.relPath, toWiki })
    moveDraft(page, place)
    useKnowledge.setState((state) => changePage(state, page, place))
    showActionToast(`Moved to ${toWiki}`)
  } catch (error) {
    showFailure(error, "Couldn't move that page")
  }
  await loadPages()
}

/** Copies a page that somebody shares into a wiki of the user, and opens the copy. */
export async function copyPage({ relPath }: WikiPageMeta, toWiki: string): Promise<void> {
  try {
    await openPlace(await ombrel.share.copy(relPath, toWiki))
    showActionToast(`Copied to ${toWiki}`)
  } catch (error) {
    showFailure(error, "Couldn't copy that page")
  }
}

export async function deletePage(page: WikiPageMeta): Promise<void> {
  if (usePageActions.getState().isDeleting) return
  usePageActions.setState({ isDeleting: true })
  try {
    await stopSharingIfWanted({ kind: 'page', wiki: page.wiki, relPath: page.relPath })
    await ombrel.wiki.delete({ wiki: page.wiki, relPath: page.relPath })
    forgetDraft(page)
    useKnowledge.setState((state) => removePage(state, page))
    showActionToast('Page deleted')
    // If a list was requested before the deletion, it still contains the page. The newer list replaces it.
    void loadPages()
  } catch (error) {
    showFailure(error, "Couldn't delete that page")
  }
  usePageActions.setState({ askedToDelete: null, isDeleting: false })
}

/** Returns whether the space was created. */
export async function createSpace(name: string): Promise<boolean> {
  try {
    const space = await ombrel.wiki.create({ name })
    await loadPages()
    useKnowledge.setState(showSpace(space))
    return true
  } catch (error) {
    showFailure(error, "Couldn't create that wiki — try again.")
    return false
  }
}

/** Makes an empty page in the space that is shown, and opens it in the editor. Returns whether that worked. */
export async function createPage(title: string): Promise<boolean> {
  const wiki = targetSpace(useKnowledge.getState().space)
  try {
    const place = { wiki, relPath: await ombrel.wiki.newPage({ wiki, title }) }
    startWriting(place)
    await openPlace(place)
    return true
  } catch (error) {
    showFailure(error, "Couldn't create that page — try again.")
    return false
  }
}

export const isRenaming = (page: WikiPageMeta) => (actions: PageActions) => samePage(actions.renaming, page)
