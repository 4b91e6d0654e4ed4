/*
 * Takes a line of a meeting to detection, and a suggestion that a page sends back to its execution
 * or to the feedback log. Suggestions sent back go through `readShown`, which rebuilds them with
 * `readSuggestion` and may give null.
 */
import type {
  LiveActionFeedback,
  LiveActionRequests,
  LiveActionSuggestion,
} from '../../../shared/contract/live-actions.ts'
import { onlyText, record, text } from '../../../shared/untrusted.ts'
import { detectLiveAction } from '../../recording/live-actions/detect-action.ts'
import { logFeedback } from '../../recording/live-actions/feedback.ts'
import { runLiveAction } from '../../recording/live-actions/run-action.ts'
import { readSuggestion } from '../../recording/live-actions/suggestion.ts'
import type { HandlersOf } from './handlers.ts'

const FEEDBACK: LiveActionFeedback[] = ['accepted', 'edited', 'dismissed', 'expired']

export const liveActionHandlers: HandlersOf<LiveActionRequests> = {
  'liveActions:detect': (line) => {
    // `text` is renamed because the reader function of that name is called just below.
    const { key, text: words, prev, channel, speaker } = record(line)
    return detectLiveAction({
      key: text(key),
      text: text(words),
      prev: onlyText(prev),
      channel: text(channel),
      speaker: onlyText(speaker),
    })
  },
  'liveActions:run': (suggestion) => runLiveAction(readShown(suggestion)),
  'liveActions:feedback': (input) => {
    const { feedback, s, finalTitle } = record(input)
    // Looking the value up in the list also gives it its type. Unknown feedback or an unreadable
    // suggestion is dropped without an error.
    const reaction = FEEDBACK.find((known) => known === feedback)
    const suggestion = readShown(s)
    if (reaction && suggestion) logFeedback(reaction, suggestion, onlyText(finalTitle))
  },
}

/** Reads a suggestion that a page sends back. The user may have changed it there. */
function readShown(sent: unknown): LiveActionSuggestion | null {
  const shown = record(sent)
  // A page holds these two fields as `whenISO` and `uncertainTerms`, but `readSuggestion` is given
  // them as `when` and `uncertain`. They follow the spread, so they win over fields of those names
  // that the page sent.
  return readSuggestion(
    { ...shown, when: shown.whenISO, uncertain: shown.uncertainTerms },
    { key: text(shown.key), text: text(shown.sourceText), speaker: text(shown.speaker) },
  )
}
