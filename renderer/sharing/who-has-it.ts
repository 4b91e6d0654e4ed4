// Knows who has the page or the meeting that is open, and changes that. Each can be shared only once.

import { create } from 'zustand'
import type { ShareRecord, ShareTarget } from '../../src/shared/contract/share.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { takeAnswer } from '../app/late-answers.ts'
import { useApp } from '../app/store.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { STOPPED, updatedWords } from './share-words.ts'

const TEXTS = {
  en: {
    notUpdated: "Couldn't update the shared copy",
    notStopped: "Couldn't stop sharing right now",
  },
  zh: {
    notUpdated: '没能更新分享的副本',
    notStopped: '暂时无法停止分享',
  },
}
const texts = () => TEXTS[languageNow()]

interface WhoHasIt {
  /** What is open; null if it is nothing that the user can share. */
  target: ShareTarget | null
  share: ShareRecord | null
  /** Whether the core has told if it is shared. Until then, the dialog doesn't open. */
  isKnown: boolean
  isBusy: boolean
  isDialogOpen: boolean
}

const NOTHING_OPEN: WhoHasIt = {
  target: null,
  share: null,
  isKnown: false,
  isBusy: false,
  isDialogOpen: false,
}

export const useWhoHasIt = create<WhoHasIt>(() => NOTHING_OPEN)

/** Finds out who has a page or a meeting, for as long as it is open. Returns the function that ends this. */
export function followWhoHasIt(target: ShareTarget): () => void {
  useWhoHasIt.setState({ ...NOTHING_OPEN, target })
  const ask = () =>
    takeAnswer(
      ombrel.share.status(sourceKeyOf(target)),
      (share) => change(target, { share, isKnown: true }),
      () => change(target, { isKnown: true }),
    )
  let dropAnswer = ask()
  // Notes are sent a while after the user has pressed the button.
  const stopListening = ombrel.notes.onSent(({ meetingId, record }) => {
    if (target.kind !== 'meeting' || target.id !== meetingId) return
    dropAnswer()
    if (record) change(target, { share: record, isKnown: true })
    // Notes that failed may have arrived all the same.
    else dropAnswer = ask()
  })
  return () => {
    stopListening()
    if (isOpen(target)) useWhoHasIt.setState(NOTHING_OPEN)
  }
}

const isOpen = (target: ShareTarget) => useWhoHasIt.getState().target === target

/** Changes the state, unless something else is open by now. */
function change(target: ShareTarget, changes: Partial<WhoHasIt>): void {
  if (isOpen(target)) useWhoHasIt.setState(changes)
}

export const takeShare = (target: ShareTarget, share: ShareRecord | null) => change(target, { share })

export const showShareDialog = (isDialogOpen = true) => useWhoHasIt.setState({ isDialogOpen })

/** Opens the dialog if the user has pressed "share" for this meeting on another screen. */
export function takeShareSeed(meetingId: string): void {
  if (useApp.getState().shareMeetingSeed !== meetingId) return
  useApp.setState({ shareMeetingSeed: null })
  showShareDialog()
}

export async function updateShare(): Promise<void> {
  const { target, isBusy } = useWhoHasIt.getState()
  if (!target || isBusy) return
  change(target, { isBusy: true })
  try {
    const share = await ombrel.share.update(target)
    change(target, { share })
    showActionToast(updatedWords(share, languageNow()))
  } catch (error) {
    showFailure(error, texts().notUpdated)
  }
  change(target, { isBusy: false })
}

export async function stopSharing(): Promise<void> {
  const { target, share, isBusy } = useWhoHasIt.getState()
  if (!target || !share || isBusy) return
  change(target, { isBusy: true })
  try {
    await ombrel.share.revoke(share.id)
    change(target, { share: null })
    showActionToast(STOPPED[languageNow()])
  } catch (error) {
    showFailure(error, texts().notStopped)
  }
  change(target, { isBusy: false })
}
