// What the user does with pages from the list.

import { create } from 'zustand'
import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { showActionToast, showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { endShareOf } from '../../sharing/end-shares.ts'
import { openPlace } from '../arrivals.ts'
import { changePage, removePage, showSpace, targetSpace } from '../knowledge-state.ts'
import { loadPages, useKnowledge } from '../known-pages.ts'
import { forgetDraft, moveDraft } from '../page/drafts.ts'
import { startWriting } from '../page/page-state.ts'
import { displayTitle } from '../page-kinds.ts'

interface PageActions {
  /** The page whose title is a field now. */
  renaming: WikiPageMeta | null
  /** The page of which somebody is asked whether it should go. */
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
  // The field begins with the name as the list writes it.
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

/** Copies a page of somebody else into a wiki of the user's own, and opens the copy. */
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
    await endShareOf({ kind: 'page', wiki: page.wiki, relPath: page.relPath })
    await ombrel.wiki.delete({ wiki: page.wiki, relPath: page.relPath })
    forgetDraft(page)
    useKnowledge.setState((state) => removePage(state, page))
    showActionToast('Page deleted')
    // A list that was asked for before would bring the page back.
    void loadPages()
  } catch (error) {
    showFailure(error, "Couldn't delete that page")
  }
  usePageActions.setState({ askedToDelete: null, isDeleting: false })
}

/** Answers whether it is there, so that its name is typed only once. */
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

/** Makes an empty page in the space that is shown, and opens it in its editor. */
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
