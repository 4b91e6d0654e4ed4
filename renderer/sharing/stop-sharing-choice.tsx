/*
 * Offers, inside the question before a deletion, to end the sharing as well. Mounting it starts
 * `lookUpShares`, which puts its answer into the `useStopSharing` store. The checkbox writes
 * `isWanted` to the same store, where `stopSharingIfWanted` reads both.
 */
import { useEffect } from 'react'
import type { ShareTarget } from '../../src/shared/contract/share.ts'
import { counted } from '../../src/shared/counts.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { useLanguage } from '../ui/language.ts'
import { lookUpShares, useStopSharing } from './stop-sharing.ts'

const TEXTS = {
  en: {
    stop: (people: number) => `Stop sharing it too: ${counted(people, 'person has', 'people have')} it`,
    mailsStay: 'The emails that they got stay with them.',
  },
  zh: {
    stop: (people: number) => `同时停止分享：有 ${people} 人能看到它`,
    mailsStay: '对方已收到的邮件会保留。',
  },
}

/** A checkbox in the question before a deletion: "Stop sharing it too". Shows nothing unless other people have the target. */
export function StopSharingChoice({ target, disabled }: { target: ShareTarget; disabled: boolean }) {
  const { shares, isWanted } = useStopSharing()
  const texts = TEXTS[useLanguage()]
  // The effect depends on this string, because a rebuilt `target` object with the same content
  // would otherwise start a new lookup and set `isWanted` back to true.
  const sourceKey = sourceKeyOf(target)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key identifies the target
  useEffect(() => lookUpShares(target), [sourceKey])
  // Also covers the time before the answer and a failed lookup, since both leave `shares` empty.
  if (shares.length === 0) return null
  // Somebody who is in two shares counts once: ['bo', 'cy'] and ['bo'] give 2.
  const people = new Set(shares.flatMap(({ recipients }) => recipients))
  return (
    <CheckBox
      checked={isWanted}
      disabled={disabled}
      onChange={(isOn) => useStopSharing.setState({ isWanted: isOn })}
    >
      {texts.stop(people.size)}
      {shares.some(({ notesEmail }) => notesEmail) && (
        <span className="block text-muted">{texts.mailsStay}</span>
      )}
    </CheckBox>
  )
}
