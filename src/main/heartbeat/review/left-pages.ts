// The evening review writes pages of its own. When the user has Ombrel forget something that still stands on one, they are asked whether
// it is to go, too.

import type { ChipAnswer } from '../../../shared/contract/bot-chat.ts'
import type { MemoryEntry } from '../../../shared/contract/bot-memory.ts'
import type { WikiPageMeta } from '../../../shared/contract/wiki.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { inOneLine } from '../../../shared/text.ts'
import { postAssistantNotice } from '../../chat/notices.ts'
import { assistantRow, postRow } from '../../chat/post-row.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { pageText } from '../../knowledge/page-text.ts'
import { addedByUser } from '../../knowledge/people-and-projects/written-parts.ts'
import { retells } from '../../memory/kept-words.ts'
import { noticeLanguage } from '../../turns/notice-language.ts'
import { deleteWrittenPage } from './save-pages.ts'

const STILL_THERE: Texts<{ said: (title: string) => string; chip: string }> = {
  en: { said: (title) => `I had also written it on the page “${title}”.`, chip: 'Delete the page' },
  zh: { said: (title) => `我还把它写进了页面「${title}」。`, chip: '删除这个页面' },
}
const DELETED: Texts = { en: 'What I had written there is gone.', zh: '我写在那里的内容已经删掉了。' }
const NOT_FOUND: Texts = {
  en: 'I no longer find that page. It was moved or deleted since.',
  zh: '找不到那个页面了，它后来被移动或删除了。',
}

/** To be called when the user has deleted a memory. */
export async function offerPagesAbout(memory: MemoryEntry): Promise<void> {
  const language = await noticeLanguage()
  const { said, chip } = STILL_THERE[language]
  for (const page of await reviewPages()) {
    if (!retells(memory, bodyOf(page))) continue
    const { title, wiki, relPath, quotesMail } = page
    const row = assistantRow({
      content: said(inOneLine(title)),
      sources: [{ title, wiki, relPath }],
      suggestions: [`[act_page:${keyOf(page)}] ${chip}`],
      // The title is from what the page was made from.
      quotesOthers: true,
      quotesMail,
    })
    await postRow({ ...row, answers: null })
  }
}

/** Returns null for any other chip. */
export async function answerPageChip(action: string, argument: string): Promise<ChipAnswer | null> {
  if (action !== 'act_page') return null
  const page = (await reviewPages()).find((one) => keyOf(one) === argument)
  // Of a page of an earlier version, nobody knows which parts are the user's, and they have seen it.
  if (page) await deleteWrittenPage(page, addedByUser(page, bodyOf(page)) ?? [])
  const said = page ? DELETED : NOT_FOUND
  await postAssistantNotice(said[await noticeLanguage()], { quotesOthers: false })
  return { ok: true, note: '' }
}

const bodyOf = (page: WikiPageMeta) => splitFrontmatter(pageText(page) ?? '').body

const reviewPages = async () => (await listWikiPages()).filter(({ via }) => via === 'review')

/** A chip has no room for a path. */
const keyOf = ({ wiki, relPath }: WikiPageMeta) => itemKey(`${wiki}/${relPath}`)
