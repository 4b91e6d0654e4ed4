/*
 * Draws the two lists below a page: pages that link to it, and pages that only name it. Both use
 * the same section component, but only the second list gets buttons, which hand their hits to
 * `linkMentions`. That function updates the shared state of the open page, and the lists follow
 * from there.
 */
import type { ReactNode } from 'react'
import type { WikiSearchHit } from '../../../src/shared/contract/wiki.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { pageKey } from '../../../src/shared/knowledge/page-place.ts'
import { useApp } from '../../app/store.ts'
import { snippetText } from '../../markdown/snippet-text.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { ListRow } from '../../ui/list-row.tsx'
import { titleFor } from '../page-kinds.ts'
import { linkMentions } from './link-mentions.ts'
import { useOpenPage } from './page-state.ts'

const TEXTS = {
  en: {
    mentioned: 'Mentioned in',
    unlinked: 'Unlinked mentions',
    linkAll: 'Link all',
    link: 'Link',
    aboutLink: 'Turn this mention into a link',
    linkIn: (title: string) => `Link the mention in ${title}`,
  },
  zh: {
    mentioned: '提到这里的页面',
    unlinked: '还没链接的提及',
    linkAll: '全部链接',
    link: '链接',
    aboutLink: '把这处提及变成链接',
    linkIn: (title: string) => `链接 ${title} 里的提及`,
  },
}

/** Lists the pages that mention the open one, with and without a link to it. */
export function Mentions() {
  // Each value is selected on its own, so that other changes in the state, such as each letter
  // typed into a draft, don't draw the lists again.
  const backlinks = useOpenPage((open) => open.backlinks)
  const mentions = useOpenPage((open) => open.mentions)
  const isLinking = useOpenPage((open) => open.isLinking)
  const texts = TEXTS[useLanguage()]
  return (
    <>
      <Pages title={texts.mentioned} hits={backlinks} />
      <Pages
        title={texts.unlinked}
        hits={mentions}
        action={
          mentions.length > 1 && (
            <Button size="sm" busy={isLinking} onClick={() => void linkMentions(mentions)}>
              {texts.linkAll}
            </Button>
          )
        }
        rowAction={(hit) => (
          <Button
            variant="quiet"
            size="sm"
            title={texts.aboutLink}
            aria-label={texts.linkIn(titleFor(hit.relPath, hit.title))}
            disabled={isLinking}
            onClick={() => void linkMentions([hit])}
          >
            {texts.link}
          </Button>
        )}
      />
    </>
  )
}

interface PagesProps {
  title: string
  hits: WikiSearchHit[]
  /**
   * Stands at the right of the heading. It is `false` for fewer than two mentions, where the
   * button of the row does the same.
   */
  action?: ReactNode
  /**
   * Makes the button at the end of a row. The list of backlinks leaves it out, as there is nothing
   * left to link.
   */
  rowAction?: (hit: WikiSearchHit) => ReactNode
}

/**
 * Draws one titled list. A click on a row opens that page. The line below its title joins the day
 * and the snippet with a dot, and an empty part is dropped together with its dot.
 */
function Pages({ title, hits, action, rowAction }: PagesProps) {
  const language = useLanguage()
  // Without hits the heading goes too. The hook above has to run before this return, because React
  // needs the same hooks in each drawing.
  if (hits.length === 0) return null
  return (
    <section aria-label={title} className="mt-10">
      <header className="flex min-h-6 items-center justify-between">
        <h2 className="font-semibold text-ink">
          {title} <span className="font-normal text-faint">({hits.length})</span>
        </h2>
        {action}
      </header>
      <ul className="mt-1.5">
        {hits.map((hit) => (
          <ListRow
            key={pageKey(hit)}
            onClick={() => useApp.getState().openWikiPage(hit.wiki, hit.relPath)}
            end={rowAction?.(hit)}
          >
            <span className="block truncate text-ink">{titleFor(hit.relPath, hit.title)}</span>
            <span className="block truncate text-sm text-faint">
              {[shortDateIn(language, hit.mtime), snippetText(hit.snippet)].filter(Boolean).join(' · ')}
            </span>
          </ListRow>
        ))}
      </ul>
    </section>
  )
}
