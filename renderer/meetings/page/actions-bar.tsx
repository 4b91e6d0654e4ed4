import { Check, Download, FileText, Share2 } from 'lucide-react'
import { useState } from 'react'
import { withoutOwnNotes } from '../../../src/shared/meetings/own-notes.ts'
import { showActionToast } from '../../app/toast.tsx'
import { useCopy } from '../../app/use-copy.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { meetingActionCandidates } from './actions/action-candidates.ts'
import { doneItems } from './actions/picks.ts'
import { DeleteButton } from './delete-button.tsx'
import { HandOffMenu } from './hand-off/hand-off-menu.tsx'
import { usePage } from './page-state.ts'
import { useSharing } from './sharing.ts'
import { minutesFilename, minutesMarkdown } from './summary/minutes-markdown.ts'
import { RegenerateButton } from './summary/regenerate-button.tsx'

/** The buttons for the whole meeting: delete, copy, save, share, write the summary again, and hand off. */
export function ActionsBar() {
  const [question, setQuestion] = useState<'delete' | 'replace' | null>(null)
  const asking = (about: 'delete' | 'replace') => ({
    isAsking: question === about,
    setAsking: (isAsking: boolean) => setQuestion(isAsking ? about : null),
  })
  return (
    <div>
      <div className="flex flex-wrap items-center justify-end gap-x-0.5 gap-y-1.5">
        <DeleteButton {...asking('delete')} />
        <CopyMinutesButton />
        <IconButton
          label="Save minutes as Markdown"
          title="Save the minutes with your notes as a Markdown file (.md)"
          icon={<Download size={15} />}
          onClick={() => void saveMinutes()}
        />
        <span className="mx-2 h-4 w-px bg-line" />
        <div className="flex flex-wrap items-center justify-end gap-2">
          <ShareButton />
          <RegenerateButton {...asking('replace')} />
          <HandOffMenu onOpen={() => setQuestion(null)} />
        </div>
      </div>
      <p className="mt-0.5 text-right text-xs text-faint">Whole meeting, minutes, a follow-up, or research</p>
    </div>
  )
}

const COPIED_SHOWN_MS = 1500

function CopyMinutesButton() {
  const [isCopied, copy] = useCopy(minutesForOthers, {
    shownMs: COPIED_SHOWN_MS,
    onFailure: () => showActionToast("Couldn't copy", 'error'),
  })
  return (
    <IconButton
      label="Copy minutes"
      title={isCopied ? 'Copied' : 'Copy the minutes — title, summary & action items as markdown'}
      icon={isCopied ? <Check size={15} className="text-accent" /> : <FileText size={15} />}
      onClick={copy}
    />
  )
}

async function saveMinutes() {
  const { meeting } = usePage.getState()
  if (!meeting) return
  try {
    const { saved } = await ombrel.meetings.saveMinutes({
      filename: minutesFilename(meeting),
      content: minutesWithNotes(),
    })
    if (saved) showActionToast('Minutes saved')
  } catch {
    showActionToast("Couldn't save the minutes", 'error')
  }
}

function minutesWithNotes(): string {
  const page = usePage.getState()
  if (!page.meeting) return ''
  const candidates = meetingActionCandidates(page.meeting)
  return minutesMarkdown(page.meeting, candidates, doneItems(page), page.notes ?? '')
}

/** Copied minutes are usually pasted into mails and chats, so they contain nothing from the user's own notes. */
function minutesForOthers(): string {
  const page = usePage.getState()
  if (!page.meeting) return ''
  const meeting = withoutOwnNotes(page.meeting, page.notes ?? '')
  return minutesMarkdown(meeting, meetingActionCandidates(meeting), doneItems(page), null)
}

function ShareButton() {
  const share = useSharing((sharing) => sharing.share)
  return (
    <Button
      icon={<Share2 size={14} />}
      title={share ? `Shared with ${share.recipients.join(', ')}` : 'Share the recap with people by email'}
      onClick={() => useSharing.setState({ isDialogOpen: true })}
    >
      {share ? `Shared (${share.recipients.length})` : 'Share'}
    </Button>
  )
}
