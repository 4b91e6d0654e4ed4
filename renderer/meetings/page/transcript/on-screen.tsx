import { CopyIconButton } from '../../../app/copy-icon-button.tsx'
import { Section } from '../section.tsx'
import { screenTextBody, screenTextPreview } from './screen-text.ts'

/** Shows the text that was read from the screen during the meeting. */
export function OnScreen({ text }: { text: string }) {
  return (
    <Section title="On screen" aside={<CopyIconButton title="Copy screen text" getText={() => text} />}>
      <details className="group/text">
        <summary className="cursor-default list-none text-base text-muted hover:text-ink [&::-webkit-details-marker]:hidden">
          <span className="wrap-anywhere">{screenTextPreview(text)}</span>
          <span className="text-faint group-open/text:hidden"> · show all</span>
        </summary>
        <pre className="mt-3 max-h-80 overflow-y-auto rounded-lg bg-ink/4 px-3.5 py-3 font-sans text-base wrap-anywhere whitespace-pre-wrap text-muted select-text">
          {screenTextBody(text)}
        </pre>
      </details>
    </Section>
  )
}
