/*
 * Shows the state of the search as one line and offers a retry while its phase is "error". The
 * line and the button both follow useSearchState, so the retry itself reports nothing here.
 */
import { RotateCw } from 'lucide-react'
import { useState } from 'react'
import { searchLine, useSearchState } from '../app/search-state.ts'
import { SettingsCard } from '../app/settings-card.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'

const TEXTS = { en: { title: 'Search', retry: 'Retry' }, zh: { title: '搜索', retry: '重试' } }

export function SearchCard() {
  const language = useLanguage()
  const { title, retry } = TEXTS[language]
  const status = useSearchState()
  const [isRetrying, setRetrying] = useState(false)

  async function tryAgain() {
    setRetrying(true)
    // Switching the semantic search on again serves as the retry. A rejection is swallowed so that
    // the next line still runs and the button does not stay busy.
    await ombrel.wiki.setSemantic({ enabled: true }).catch(() => {})
    setRetrying(false)
  }

  return (
    <SettingsCard title={title}>
      <div className="flex items-center justify-between gap-6 pb-2 text-muted">
        <p role="status">{searchLine(status, language)}</p>
        {status?.phase === 'error' && (
          <Button icon={<RotateCw size={13} />} busy={isRetrying} onClick={() => void tryAgain()}>
            {retry}
          </Button>
        )}
      </div>
    </SettingsCard>
  )
}
