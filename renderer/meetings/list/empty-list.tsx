// What is shown in place of the list while there are no meetings: because there are none, they are loading, or that has failed.

import { RECORD_KEYS } from '../../../src/shared/global-keys.ts'
import { useKeysWork } from '../../app/global-keys.ts'
import { recordingConsent } from '../../app/recording/recording-consent.ts'
import { useStartButton } from '../../app/recording/starting.ts'
import { useSavedSettings } from '../../app/saved-settings.ts'
import { useApp } from '../../app/store.ts'
import { Button } from '../../ui/button.tsx'
import { EmptyState } from '../../ui/empty-state.tsx'
import { shortcut } from '../../ui/shortcut.ts'
import { Skeleton } from '../../ui/skeleton.tsx'
import { loadMeetings } from './known-meetings.ts'

/** With `isBrief`, as on Home, the hints below the button are shorter. */
export function NoMeetings({ isBrief }: { isBrief?: boolean }) {
  const setSetupOpen = useApp((app) => app.setSetupOpen)
  const startButton = useStartButton('Start meeting notes')
  const hasKeys = useKeysWork(RECORD_KEYS)
  const noticesCalls = useSavedSettings(recordingConsent).settings?.autoDetect
  return (
    <EmptyState
      title="No meetings yet."
      className="rounded-lg border border-dashed border-ink/15"
      action={
        <>
          <Button {...startButton} onClick={() => setSetupOpen(true)}>
            Start meeting notes
          </Button>
          <p className={isBrief ? 'mt-3 text-sm text-muted' : 'mt-4 max-w-95 text-balance text-muted'}>
            {hasKeys && `Or press ${shortcut(RECORD_KEYS)} anytime. `}
            {noticesCalls &&
              (isBrief
                ? 'Ombrel also offers to start when a call begins.'
                : 'When you join a call in Zoom, Meet, or Teams, Ombrel offers to start for you.')}
          </p>
        </>
      }
    />
  )
}

export function Failure() {
  return (
    <div className="flex flex-col items-center gap-3 py-12 text-muted">
      <p>Couldn't load your meetings.</p>
      <Button onClick={() => void loadMeetings()}>Retry</Button>
    </div>
  )
}

export function Loading() {
  return (
    <div role="status" aria-label="Loading meetings" className="-mx-3 pt-4">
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
