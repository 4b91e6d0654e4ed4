/*
 * Asks the core to turn mentions into links, then takes the handled pages off the list and loads
 * the links again.
 */
import type { WikiSearchHit } from '../../../src/shared/contract/wiki.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { showActionToast, showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { changeOpen, loadLinks, useOpenPage } from './page-state.ts'

const TEXTS = {
  en: {
    gone: "That mention isn't there anymore",
    linked: (count: number) => (count === 1 ? 'Linked 1 mention' : `Linked ${count} mentions`),
    failed: "Couldn't add that link",
  },
  zh: {
    gone: '那处提及已经不在了',
    linked: (count: number) => `已链接 ${count} 处提及`,
    failed: '没能加上这个链接',
  },
}

/** Turns mentions of the open page into links to it, in all of these pages, or in none of them if that fails. */
export async function linkMentions(hits: WikiSearchHit[]): Promise<void> {
  // One run at a time: a second click does nothing until the flag is cleared.
  const { page, isLinking } = useOpenPage.getState()
  if (!page || isLinking) return
  changeOpen(page, { isLinking: true })
  const texts = TEXTS[languageNow()]
  try {
    const pages = hits.map(({ wiki, relPath }) => ({ wiki, relPath }))
    const linked = await ombrel.wiki.linkMentions({ pages, title: page.title })
    // The list is read again after the wait, so it starts from the mentions known now.
    const rest = useOpenPage.getState().mentions.filter((one) => !hits.some((hit) => samePage(hit, one)))
    changeOpen(page, { mentions: rest })
    // A single linked mention gets no toast.
    if (linked === 0) showActionToast(texts.gone, 'error')
    else if (hits.length > 1) showActionToast(texts.linked(linked))
  } catch (error) {
    showFailure(error, texts.failed)
  }
  // Reached after success and failure alike, since the error is caught above. Otherwise the
  // buttons would stay disabled.
  changeOpen(page, { isLinking: false })
  await loadLinks(page)
}
