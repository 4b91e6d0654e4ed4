import { BookOpen, ChevronDown } from 'lucide-react'
import { useState } from 'react'
import type { ChatSource } from '../../../src/shared/contract/bot-chat.ts'
import { counted } from '../../../src/shared/counts.ts'
import { pageKey, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { useApp } from '../../app/store.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'

const TEXTS = {
  en: {
    sources: (count: number) => counted(count, 'source'),
    open: (space: string) => `Open in Knowledge · ${space}`,
  },
  zh: {
    sources: (count: number) => `${count} 个来源`,
    open: (space: string) => `在知识库中打开 · ${space}`,
  },
}

/** The knowledge pages that an answer is based on. */
export function SourcesRow({ sources }: { sources: ChatSource[] }) {
  const [isOpen, setOpen] = useState(false)
  const texts = TEXTS[useLanguage()]
  return (
    <div className="mt-2.5">
      <Button
        variant="quiet"
        size="sm"
        icon={<BookOpen size={13} aria-hidden />}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="-ml-2"
      >
        {texts.sources(sources.length)}
        <ChevronDown
          size={12}
          aria-hidden
          className={classes('ml-1 inline transition-transform', isOpen && 'rotate-180')}
        />
      </Button>
      {isOpen && (
        <ul ref={comeIntoView} className="mt-1 flex scroll-mb-9 flex-wrap gap-1.5">
          {sources.map((source) => (
            <li key={pageKey(source)} className="min-w-0">
              <Source {...source} />
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/** Below the newest answer, the opened list would be outside the visible part. */
function comeIntoView(list: HTMLElement | null) {
  list?.scrollIntoView({ block: 'nearest' })
}

function Source({ title, wiki, relPath }: ChatSource) {
  const openWikiPage = useApp((app) => app.openWikiPage)
  const language = useLanguage()
  return (
    <Button
      size="sm"
      title={TEXTS[language].open(spaceName(wiki, language))}
      onClick={() => openWikiPage(wiki, relPath)}
    >
      📎 {title}
    </Button>
  )
}
