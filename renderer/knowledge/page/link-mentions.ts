import type { WikiSearchHit } from '../../../src/shared/contract/knowledge.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { showActionToast, showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { changeOpen, loadLinks, useOpenPage } from './page-state.ts'

/** Turns mentions of the open page into links to it, in all of these pages, or in none of them if that fails. */
export async function linkMentions(hits: WikiSearchHit[]): Promise<void> {
  const { page, isLinking } = useOpenPage.getState()
  if (!page || isLinking) return
  changeOpen(page, { isLinking: true })
  try {
    const pages = hits.map(({ wiki, relPath }) => ({ wiki, relPath }))
    const linked = await ombrel.wiki.linkMentions({ pages, title: page.title })
    const rest = useOpenPage.getState().mentions.filter((one) => !hits.some((hit) => samePage(hit, one)))
    changeOpen(page, { mentions: rest })
    if (linked === 0) showActionToast("That mention isn't there anymore", 'error')
    else if (hits.length > 1) showActionToast(linked === 1 ? 'Linked 1 mention' : `Linked ${linked} mentions`)
  } catch (error) {
    showFailure(error, "Couldn't add that link")
  }
  changeOpen(page, { isLinking: false })
  await loadLinks(page)
}
