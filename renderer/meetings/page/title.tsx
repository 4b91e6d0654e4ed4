import { TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import type { MeetingHead } from '../../../src/shared/contract/meetings.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { hasUnsavedText, InlineField } from '../../app/inline-field.tsx'
import { useLanguage } from '../../ui/language.ts'
import { saveTitle } from './editing/title-edit.ts'
import { healthLines } from './health-lines.ts'
import { meetingTime } from './minutes-markdown.ts'

const TEXTS = {
  en: {
    rename: 'Click to rename',
    field: 'Title',
    people: (names: string[]) => ` · with ${names.join(', ')}`,
  },
  zh: { rename: '点一下改名', field: '标题', people: (names: string[]) => ` · 参会者：${names.join('、')}` },
}

/** Shows the title of the meeting, its time and participants, and what went wrong with its recording. */
export function Title({ meeting }: { meeting: MeetingHead }) {
  const language = useLanguage()
  const { rename, field, people } = TEXTS[language]
  const { id, title, participants, health } = meeting
  const [isEditing, setEditing] = useState(() => hasUnsavedText(id))
  return (
    <>
      {isEditing ? (
        <InlineField
          id={id}
          label={field}
          text={shownTitle(title, language)}
          onSave={({ text }) => saveTitle(text)}
          onClose={() => setEditing(false)}
          className="-mx-1.5 w-[calc(100%+12px)]! px-1.5 text-2xl font-semibold"
        />
      ) : (
        <h1 className="text-2xl font-semibold text-balance wrap-anywhere text-ink">
          <button
            type="button"
            title={rename}
            onClick={() => setEditing(true)}
            className="-mx-1.5 cursor-text rounded-md px-1.5 text-left hover:bg-ink/4"
          >
            {shownTitle(title, language)}
          </button>
        </h1>
      )}
      <p className="mt-1 wrap-anywhere text-muted select-text">
        {meetingTime(meeting, language)}
        {participants.length > 0 && people(participants)}
      </p>
      {health &&
        healthLines(health, language).map((line) => (
          <p key={line} className="mt-1.5 flex items-start gap-1.5 text-accent">
            <TriangleAlert size={13} className="mt-0.75 shrink-0" aria-hidden />
            {line}
          </p>
        ))}
    </>
  )
}
