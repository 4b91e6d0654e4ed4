// Decides to which place the conversation is scrolled.

import { type RefObject, useLayoutEffect } from 'react'
import { useFollowEnd } from '../../ui/behaviour/follow-end.ts'
import { newestOwnRow, useChat } from '../chat-state.ts'

const PINNED_PX = 120
/** A question that takes less than this part of the view stays visible above its answer. */
const SHORT_PART = 1 / 3

/** Where the conversation was scrolled to when the user left the chat, and the newest row at that time. */
let left: { fromBottom: number; newest?: number } | null = null
const newestTs = () => useChat.getState().rows.at(-1)?.ts

/**
 * Scrolls to new messages if the user is near the end. When the user comes back to the chat and nothing is new, it is where they
 * left it. Returns a function to call before earlier rows are added at the top, so that the view stays in place.
 */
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
    // After sending a message, the user wants to see the answer.
    goal: useChat(newestOwnRow),
    latest: () => withQuestion(newestReply.current, scroller.current!),
    start: left && left.newest === newestTs() ? left.fromBottom : null,
  }).keepPlace
}

/** Returns the element that belongs at the top of the view: the question, if it is short, or else the answer. */
function withQuestion(answer: Element | null, area: Element): Element | null {
  const question = answer?.previousElementSibling
  return question && question.clientHeight < area.clientHeight * SHORT_PART ? question : answer
}
