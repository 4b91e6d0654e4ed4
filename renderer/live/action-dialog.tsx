/*
 * Shows one suggestion as a form with a title and a time, above them the reasons to doubt it. The
 * fields start from the suggestion and then live in local state, so typing changes nothing outside
 * until the form is submitted. Submitting hands both values to confirmActionDialog; cancelling or
 * closing drops them.
 */
import { useState } from 'react'
import type { LiveActionSuggestion } from '../../src/shared/contract/recording.ts'
import { Button } from '../ui/button.tsx'
import { TextField } from '../ui/fields/field.tsx'
import { Dialog } from '../ui/overlays/dialog.tsx'
import { ActionIcon } from './action-icon.tsx'
import { closeActionDialog, confirmActionDialog, proposedWhen } from './live-actions.ts'

/**
 * The Run button stands in the footer, outside the form element, and submits it through this id.
 * The two must stay equal.
 */
const FORM = 'take-action'

/** Lets the user correct a suggestion before they accept it. */
export function ActionDialog({ suggestion }: { suggestion: LiveActionSuggestion }) {
  const [title, setTitle] = useState(suggestion.title)
  // Computed on the first render only, as it depends on the clock: a reminder for a time that has
  // passed starts with tomorrow at 09:00, the user's own to-do without a time with an empty field.
  const [when, setWhen] = useState(() => proposedWhen(suggestion))
  return (
    <Dialog
      open
      onClose={closeActionDialog}
      title="Take action"
      description={
        <span className="line-clamp-2 wrap-anywhere" title={suggestion.sourceText}>
          <span className="mr-1.5 inline-flex align-[-1px]">
            <ActionIcon type={suggestion.type} />
          </span>
          {suggestion.speaker}: “{suggestion.sourceText}”
        </span>
      }
      footer={
        <>
          <Button variant="quiet" onClick={closeActionDialog}>
            Cancel
          </Button>
          <Button type="submit" form={FORM} variant="primary">
            Run
          </Button>
        </>
      }
    >
      <form
        id={FORM}
        className="grid gap-3"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          confirmActionDialog(title, when)
        }}
      >
        {doubtsOf(suggestion).map((doubt) => (
          <p key={doubt} className="text-sm text-pretty wrap-anywhere text-muted">
            {doubt}
          </p>
        ))}
        <TextField label="What" value={title} onChange={(event) => setTitle(event.target.value)} />
        <TextField
          label="When"
          type="datetime-local"
          value={when}
          onChange={(event) => setWhen(event.target.value)}
          hint={
            suggestion.type === 'meeting' &&
            'Sets a reminder + sticky for now — the calendar invite stays yours to send.'
          }
        />
      </form>
    </Dialog>
  )
}

/**
 * Gives no lines for a clear promise of the user's own, and at most two: one about names and one
 * about the owner. The texts differ, so they can serve as React keys.
 */
function doubtsOf({ uncertainTerms, owner, speaker }: LiveActionSuggestion): string[] {
  const doubts: string[] = []
  if (uncertainTerms.length > 0) {
    const terms = uncertainTerms.join(', ')
    doubts.push(`Not sure about: ${terms} — speech recognition may have misheard a name.`)
  }
  if (owner === 'unclear') doubts.push("Couldn't tell if this one is yours — run it only if it is.")
  if (owner === 'other') {
    const who = speaker === 'Them' ? 'They' : speaker
    doubts.push(`${who} promised this to you — Ombrel will remind you to check it landed.`)
  }
  return doubts
}
