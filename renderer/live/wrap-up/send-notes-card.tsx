// When a meeting has ended, this card of the live window offers to send its notes by mail to the people who were invited.

import { Suspense, useEffect, useState } from 'react'
import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { lateScreen } from '../../app/late-screen.tsx'
import { ombrel } from '../../ombrel.ts'
import { useLanguage } from '../../ui/language.ts'

const SendNotes = lateScreen(async () => (await import('../../sharing/notes/send-notes.tsx')).SendNotes)

/** Finds out who can get the notes, once the summary is final, and keeps whether the user has sent them or dismissed the card. */
export function useNotesOffer(meeting: MeetingRecord | null) {
  const [plan, setPlan] = useState<NotesPlan | null>(null)
  const [{ isSent, isDismissed }, setState] = useState({ isSent: false, isDismissed: false })
  const readyId = meeting?.summary && !meeting.summaryDraft ? meeting.id : null
  useEffect(() => {
    if (readyId) return takeAnswer(ombrel.notes.plan(readyId), setPlan)
  }, [readyId])
  const isShown = !isDismissed && (isSent || plan?.offer === true)
  return {
    plan: isShown ? plan : null,
    isWaiting: isShown && !isSent,
    change: (changes: { isSent?: true; isDismissed?: true }) =>
      setState((state) => ({ ...state, ...changes })),
  }
}

export function NotesCard({ offer }: { offer: ReturnType<typeof useNotesOffer> }) {
  const language = useLanguage()
  if (!offer.plan) return null
  return (
    <section
      aria-label={textIn(language, { en: 'Send the notes', zh: '发送会议纪要' })}
      className="max-h-[62%] shrink-0 overflow-y-auto border-t border-line p-4"
    >
      <Suspense>
        <SendNotes
          plan={offer.plan}
          variant="card"
          onSent={() => offer.change({ isSent: true })}
          onDismiss={() => offer.change({ isDismissed: true })}
        />
      </Suspense>
    </section>
  )
}
