// The state of the view that the live window shows after a meeting: its summary and action items, as soon as they are written.

import { createStore } from 'zustand'
import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { SETTLE_MS } from '../../../src/shared/meetings/meeting-status.ts'
import { textToCopy } from '../../../src/shared/meetings/own-notes.ts'
import { keyPointsFirst, stripMoments } from '../../../src/shared/meetings/summary-anchors.ts'
import type { ModelFailure } from '../../../src/shared/model-failure.ts'
import { languageOfText } from '../../../src/shared/words/language-of-text.ts'
import { inOrder } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'

interface WrapUp {
  meeting: MeetingRecord | null
  loading: boolean
  /** Why there is no summary; null if there is one, or if too little was said. */
  failure: ModelFailure | null
  /** The recording was not kept, because nobody spoke. */
  discarded: boolean
}

export function createWrapUp(id: string) {
  const store = createStore<WrapUp>(() => ({ meeting: null, loading: true, failure: null, discarded: false }))
  let isOver = false
  let isPageOpen = false

  async function load() {
    store.setState({ loading: true, failure: null })
    const result = await ombrel.meetings.ensureFinalize(id).catch(() => ({ reason: 'error' as const }))
    if (isOver) return
    if ('discarded' in result) {
      store.setState({ discarded: true, meeting: null, loading: false })
      return
    }
    const isInOrder = begin()
    const meeting = await read()
    const failure = meeting?.summary ? null : (result.reason ?? null)
    if (!isOver) store.setState({ ...(isInOrder() && { meeting }), failure, loading: false })
  }

  const read = () => ombrel.meetings.get(id).catch(() => null)
  const begin = inOrder()

  /** Called when the summary was written again: the first one is only a quick draft. */
  async function refresh() {
    const isInOrder = begin()
    const meeting = await read()
    if (meeting && !isOver && isInOrder()) store.setState({ meeting })
  }

  return {
    store,
    retry: load,
    openPage() {
      isPageOpen = true
      void ombrel.win.openMeeting(id)
    },
    /** Adds the summary to the chat and opens the chat, unless the user has opened the meeting's page in the main window. */
    toChat() {
      ombrel.recording.wrapUpToChat(id, { staysHere: isPageOpen }).catch(() => {})
    },
    /**
     * Loads the summary, once the recorder has finished its files, and keeps it up to date. Returns a function that stops this.
     */
    start() {
      const timer = setTimeout(load, SETTLE_MS)
      const stopListening = ombrel.meetings.onSummaryUpdated((changed) => changed.id === id && void refresh())
      return () => {
        isOver = true
        clearTimeout(timer)
        stopListening()
      }
    },
  }
}

export function actionsOf(meeting: MeetingRecord | null): string[] {
  return [...(meeting?.actionItems ?? []), ...(meeting?.followUps ?? [])].map(stripMoments)
}

const HEADINGS = { en: ['Summary', 'Action items'], zh: ['纪要', '行动项'] }

/** Returns the text to copy: all that the window shows. */
export function wrapUpMarkdown(meeting: MeetingRecord): string {
  const summary = keyPointsFirst(textToCopy(meeting.summary ?? ''))
  const actions = actionsOf(meeting).map(textToCopy)
  // The headings are in the language of the meeting, too.
  const [summaryHeading, actionsHeading] = HEADINGS[languageOfText([summary, ...actions].join('\n'))]
  const parts: string[] = []
  if (summary.trim()) parts.push(`## ${summaryHeading}\n\n${summary.trim()}`)
  if (actions.length > 0)
    parts.push(`## ${actionsHeading}\n\n${actions.map((action) => `- [ ] ${action}`).join('\n')}`)
  return `${parts.join('\n\n')}\n`
}
