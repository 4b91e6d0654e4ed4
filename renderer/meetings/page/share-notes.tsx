import { useEffect } from 'react'
import type { MeetingHead } from '../../../src/shared/contract/meetings.ts'
import { useApp } from '../../app/store.ts'
import { NotesOffer } from '../../sharing/notes/notes-offer.tsx'
import { ShareDialog } from '../../sharing/share-dialog.tsx'
import { followWhoHasIt, showShareDialog, takeShareSeed, useWhoHasIt } from '../../sharing/who-has-it.ts'
import { useMeetings } from '../known-meetings.ts'
import { notSharedYet } from '../list/row-facts.ts'
import { dismissOffer, followPlan, loadPlan, useNotesPlan } from './notes-plan.ts'

/** Shows a card that offers to send the notes, and the dialog that sends them. */
export function ShareNotes({ meeting }: { meeting: MeetingHead }) {
  const { id, title } = meeting
  const plan = useNotesPlan((open) => open.plan)
  const share = useWhoHasIt((open) => open.share)
  const isOfferExpected = useMeetings(({ meetings }) =>
    meetings?.some((known) => known.id === id && notSharedYet(known)),
  )
  const seed = useApp((app) => app.shareMeetingSeed)
  useEffect(() => followWhoHasIt({ kind: 'meeting', id }), [id])
  useEffect(() => followPlan(id), [id])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `takeShareSeed` reads the seed from the store
  useEffect(() => takeShareSeed(id), [id, seed])
  return (
    <>
      <div className="mt-5 empty:hidden">
        {/* The offer comes a moment after the page. Without this room, it would push the summary down. */}
        {isOfferExpected && !plan && <div className="h-16" />}
        <NotesOffer
          plan={plan}
          share={share}
          onReview={() => showShareDialog()}
          onDismiss={() => void dismissOffer(id)}
        />
      </div>
      <ShareDialog title={title} knownPlan={plan} onDone={() => void loadPlan(id)} />
    </>
  )
}
