// Where one reads in the conversation.

import { type RefObject, useLayoutEffect } from 'react'
import { useFollowEnd } from '../ui/behaviour/follow-end.ts'
import { newestOwnRow, useChat } from './chat-state.ts'

const PINNED_PX = 120
/** A question as high as this part of the view leaves room for its answer. */
const SHORT_PART = 1 / 3

/** Where somebody was reading who left the chat, and what its newest row was then. */
let left: { fromBottom: number; newest?: number } | null = null
const newestTs = () => useChat.getState().rows.at(-1)?.ts

/** Follows the end for whoever is there. Answers what is to be called before earlier rows come in above the others. */
export function useReadingPlace(
  scroller: RefObject<HTMLElement | null>,
  content: RefObject<HTMLElement | null>,
  newestReply: RefObject<HTMLElement | null>,
): () => void {
  useLayoutEffect(() => {
    const area = scroller.current!
    return () => {
      left = { fromBottom: area.scrollHeight - area.scrollTop, newest: newestTs() }
    }
  }, [scroller])

  return useFollowEnd(scroller, content, {
    within: PINNED_PX,
    // Whoever writes wants to see what comes of it.
    goal: useChat(newestOwnRow),
    latest: () => withQuestion(newestReply.current, scroller.current!),
    start: left && left.newest === newestTs() ? left.fromBottom : null,
  }).keepPlace
}

/** An answer is read from its beginning, and easier with the question in sight. */
function withQuestion(answer: Element | null, area: Element): Element | null {
  const question = answer?.previousElementSibling
  return question && question.clientHeight < area.clientHeight * SHORT_PART ? question : answer
}
