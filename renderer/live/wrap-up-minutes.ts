// What becomes of a meeting that was ended in the live window: its minutes, as soon as they are written.

import { createStore } from 'zustand'
import type { MeetingRecord } from '../../src/shared/contract/meetings.ts'
import { SETTLE_MS } from '../../src/shared/meetings/meeting-status.ts'
import { stripAnchors } from '../../src/shared/meetings/summary-anchors.ts'
import type { ModelFailure } from '../../src/shared/model-failure.ts'
import { inOrder } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

interface WrapUp {
  meeting: MeetingRecord | null
  loading: boolean
  /** Why there is no summary; null when there is one, or nothing to summarize. */
  failure: ModelFailure | null
  /** Nothing was said in the recording, so it was not kept. */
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

  /** Better minutes took the place of a quick draft. */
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
    /** The chat keeps what the meeting came to. It opens there, unless the main window already shows the meeting's page. */
    toChat() {
      ombrel.recording.wrapUpToChat(id, { staysHere: isPageOpen }).catch(() => {})
    },
    /** Answers the function that ends it. */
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
  return [...(meeting?.actionItems ?? []), ...(meeting?.followUps ?? [])].map(stripAnchors)
}

export function wrapUpMarkdown(summary: string, actions: string[]): string {
  const parts: string[] = []
  if (summary.trim()) parts.push(`## Summary\n\n${summary.trim()}`)
  if (actions.length > 0)
    parts.push(`## Action items\n\n${actions.map((action) => `- [ ] ${action}`).join('\n')}`)
  return `${parts.join('\n\n')}\n`
}
