// Knows with whom the open page is shared, and updates or ends this.

import { create } from 'zustand'
import type { ShareRecord, ShareTarget } from '../../../src/shared/contract/share.ts'
import type { PagePlace } from '../../../src/shared/contract/wiki.ts'
import { SHARED_WIKI } from '../../../src/shared/knowledge/page-place.ts'
import { sourceKeyOf } from '../../../src/shared/knowledge/share-target.ts'
import { showActionToast, showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { SHARE_CHANGES } from '../../sharing/share-words.ts'
import { languageNow } from '../../ui/language.ts'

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

interface PageShare {
  target: ShareTarget | null
  share: ShareRecord | null
  /** Whether the core has told if the page is shared. Until then, the dialog doesn't open. */
  isKnown: boolean
  isBusy: boolean
  isDialogOpen: boolean
}

const CLOSED: PageShare = { target: null, share: null, isKnown: false, isBusy: false, isDialogOpen: false }

export const usePageShare = create<PageShare>(() => CLOSED)

/** Finds out whether a page is shared. Pages that others share with the user can't be shared further. */
export function followShare({ wiki, relPath }: PagePlace): void {
  const target: ShareTarget | null = wiki === SHARED_WIKI ? null : { kind: 'page', wiki, relPath }
  usePageShare.setState({ ...CLOSED, target })
  if (!target) return
  ombrel.share.status(sourceKeyOf(target)).then(
    (share) => change(target, { share, isKnown: true }),
    () => change(target, { isKnown: true }),
  )
}

/** Changes the state, unless another page is open by now. */
function change(target: ShareTarget, changes: Partial<PageShare>): void {
  if (usePageShare.getState().target === target) usePageShare.setState(changes)
}

export const takeShare = (target: ShareTarget, share: ShareRecord | null) => change(target, { share })

export async function updateShare(): Promise<void> {
  const { target, isBusy } = usePageShare.getState()
  if (!target || isBusy) return
  change(target, { isBusy: true })
  try {
    change(target, { share: await ombrel.share.update(target) })
    showActionToast(SHARE_CHANGES[languageNow()].updated)
  } catch (error) {
    showFailure(error, texts().notUpdated)
  }
  change(target, { isBusy: false })
}

export async function stopSharing(): Promise<void> {
  const { target, share, isBusy } = usePageShare.getState()
  if (!target || !share || isBusy) return
  change(target, { isBusy: true })
  try {
    await ombrel.share.revoke(share.id)
    change(target, { share: null })
    showActionToast(SHARE_CHANGES[languageNow()].stopped)
  } catch (error) {
    showFailure(error, texts().notStopped)
  }
  change(target, { isBusy: false })
}
