import { CopyIconButton } from '../../../app/copy-button.tsx'
import { useLanguage } from '../../../ui/language.ts'
import { Section } from '../section.tsx'
import { screenTextBody, screenTextPreview } from './on-screen-text.ts'

const TEXTS = {
  en: { title: 'On screen', copy: 'Copy screen text', showAll: ' · show all' },
  zh: { title: '屏幕上的内容', copy: '复制屏幕文字', showAll: ' · 全部显示' },
}

/** Shows the text that was read from the screen during the meeting. */
export function OnScreen({ text }: { text: string }) {
  const language = useLanguage()
  const { title, copy, showAll } = TEXTS[language]
  return (
    <Section title={title} aside={<CopyIconButton label={copy} getText={() => text} />}>
      <details className="group/text">
        <summary className="cursor-default list-none text-base text-muted hover:text-ink [&::-webkit-details-marker]:hidden">
          <span className="wrap-anywhere">{screenTextPreview(text, language)}</span>
          <span className="text-faint group-open/text:hidden">{showAll}</span>
        </summary>
        <pre className="mt-3 max-h-80 overflow-y-auto rounded-lg bg-ink/4 px-3.5 py-3 font-sans text-base wrap-anywhere whitespace-pre-wrap text-muted select-text">
          {screenTextBody(text)}
        </pre>
      </details>
    </Section>
  )
}
