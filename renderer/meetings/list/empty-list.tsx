// What is shown in place of the list while there are no meetings: because there are none, they are loading, or that has failed.

import { RECORD_KEYS } from '../../../src/shared/global-keys.ts'
import { useKeysWork } from '../../app/global-keys.tsx'
import { recordingConsent } from '../../app/recording/recording-consent.ts'
import { useStartButton } from '../../app/recording/starting.ts'
import { useSavedSettings } from '../../app/saved-settings.ts'
import { useApp } from '../../app/store.ts'
import { Button } from '../../ui/button.tsx'
import { EmptyState } from '../../ui/empty-state.tsx'
import { useLanguage } from '../../ui/language.ts'
import { isMac } from '../../ui/machine.ts'
import { shortcut } from '../../ui/shortcut.ts'
import { Skeleton } from '../../ui/skeleton.tsx'
import { loadMeetings } from '../known-meetings.ts'

// Elsewhere than on a Mac, only calls in Zoom's own application are noticed.
const TEXTS = {
  en: {
    none: 'No meetings yet.',
    start: 'Start meeting notes',
    keys: `Or press ${shortcut(RECORD_KEYS)} anytime. `,
    offers: `When you join a call in ${isMac ? 'Zoom, Meet, or Teams' : 'Zoom'}, Ombrel offers to start for you.`,
    offersInBrief: `Ombrel also offers to start when a ${isMac ? '' : 'Zoom '}call begins.`,
    failed: "Couldn't load your meetings.",
    retry: 'Retry',
    loading: 'Loading meetings',
  },
  zh: {
    none: '还没有会议。',
    start: '开始记录会议',
    keys: `也可以随时按 ${shortcut(RECORD_KEYS)}。`,
    offers: `你加入 ${isMac ? 'Zoom、Meet 或 Teams' : 'Zoom'} 通话时，Ombrel 会问你要不要开始。`,
    offersInBrief: `${isMac ? '' : 'Zoom '}通话开始时，Ombrel 也会问你要不要记录。`,
    failed: '没能读取你的会议。',
    retry: '重试',
    loading: '正在读取会议',
  },
}

/** With `isBrief`, as on Home, the hints below the button are shorter. */
export function NoMeetings({ isBrief }: { isBrief?: boolean }) {
  const setSetupOpen = useApp((app) => app.setSetupOpen)
  const texts = TEXTS[useLanguage()]
  const startButton = useStartButton(texts.start)
  const hasKeys = useKeysWork(RECORD_KEYS)
  const noticesCalls = useSavedSettings(recordingConsent).settings?.autoDetect
  return (
    <EmptyState
      title={texts.none}
      className="rounded-lg border border-dashed border-ink/15"
      action={
        <>
          <Button {...startButton} onClick={() => setSetupOpen(true)}>
            {texts.start}
          </Button>
          <p className={isBrief ? 'mt-3 text-sm text-muted' : 'mt-4 max-w-95 text-balance text-muted'}>
            {hasKeys && texts.keys}
            {noticesCalls && (isBrief ? texts.offersInBrief : texts.offers)}
          </p>
        </>
      }
    />
  )
}

export function Failure() {
  const { failed, retry } = TEXTS[useLanguage()]
  return (
    <div className="flex flex-col items-center gap-3 py-12 text-muted">
      <p>{failed}</p>
      <Button onClick={() => void loadMeetings()}>{retry}</Button>
    </div>
  )
}

export function Loading() {
  const { loading } = TEXTS[useLanguage()]
  return (
    <div role="status" aria-label={loading} className="-mx-3 pt-4">
      {['58%', '49%', '41%', '34%', '26%'].map((width) => (
        <div key={width} className="flex h-13 items-center gap-4 px-3">
          <Skeleton className="h-3.5 w-11" />
          <span style={{ width }}>
            <Skeleton className="h-3.5 w-full" />
          </span>
        </div>
      ))}
    </div>
  )
}
