import { useEffect } from 'react'
import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { useApp } from '../../app/store.ts'
import { NotesOffer } from '../../sharing/notes-offer.tsx'
import { ShareDialog } from '../../sharing/share-dialog.tsx'
import { dismissOffer, followSharing, takeShare, takeShareSeed, useSharing } from './sharing.ts'

/** Shows a card that offers to send the notes, and the dialog that sends them. */
export function ShareNotes({ meeting }: { meeting: MeetingRecord }) {
  const { id, title } = meeting
  const { plan, share, isDialogOpen, isKnown } = useSharing()
  const seed = useApp((app) => app.shareMeetingSeed)
  useEffect(() => followSharing(id), [id])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `takeShareSeed` reads the seed from the store
  useEffect(() => takeShareSeed(id), [id, seed])

  const setDialogOpen = (isOpen: boolean) => useSharing.setState({ isDialogOpen: isOpen })
  return (
    <>
      <div className="mt-5 empty:hidden">
        <NotesOffer
          plan={plan}
          share={share}
          onReview={() => setDialogOpen(true)}
          onDismiss={() => void dismissOffer(id)}
        />
      </div>
      {isDialogOpen && isKnown && (
        <ShareDialog
          target={{ kind: 'meeting', id }}
          title={title}
          existing={share}
          knownPlan={plan}
          onClose={() => setDialogOpen(false)}
          onDone={(record) => takeShare(id, record)}
        />
      )}
    </>
  )
}
