// The right half of the onboarding. Shows a drawing of the dialog that macOS will open next, so that the user recognises it, or of
// the list in the macOS settings where the permission has to be turned on.

import type { ReactNode } from 'react'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import { shortcut } from '../ui/shortcut.ts'
import { LiveWindowMock } from './live-window-mock.tsx'
import { MacDialog, MacList } from './mac-mocks.tsx'
import { isRefused, type PermissionSummary } from './permission-summary.ts'

const PRODUCT = '"Ombrel"'
const MICROPHONE = 'Only while you record.'
const CALLS = 'The sound of the call. No video.'

export function PermissionGuide({ summary }: { summary: PermissionSummary | null }) {
  if (!summary) return <Caption>What you'll see</Caption>
  const { activeStep, perm, hasAudioPermission } = summary
  switch (activeStep) {
    case null:
      return (
        <Shell
          cap="What happens next"
          title="Nothing, until a call starts."
          line={`Then a small card offers to take notes. ${shortcut(RECORD_KEYS)} records anything else.`}
        >
          <LiveWindowMock />
        </Shell>
      )
    case 'mic':
      return isRefused(perm, 'mic') ? (
        <SettingsList name="Microphone" line={MICROPHONE} />
      ) : (
        <Shell title="Click OK." line={MICROPHONE}>
          <MacDialog
            title={`${PRODUCT} Would Like to Access the Microphone`}
            body="Ombrel transcribes your side of meetings and your dictation."
            primary="OK"
          />
        </Shell>
      )
    case 'audio':
      return isRefused(perm, 'audio') ? (
        <SettingsList name="System Audio Recording Only" line={CALLS} />
      ) : (
        <Shell title="Click Allow." line={CALLS}>
          <MacDialog
            title={`${PRODUCT} Would Like Access to Record Your System Audio`}
            body="Ombrel transcribes the other side of your calls. Audio only — no video."
            primary="Allow"
            badge
          />
        </Shell>
      )
    case 'screen':
      return (
        <SettingsList
          name={hasAudioPermission ? 'Screen & System Audio Recording' : 'Screen Recording'}
          line={
            <>
              {hasAudioPermission ? 'Slides are read' : 'Read'} on this Mac by Apple's own text recognition.
              <br />
              No image is uploaded.
            </>
          }
        />
      )
    case 'ax':
      return (
        <Shell title={TURN_ON} line="Only for speaker names and dictation.">
          <MacList
            title="Accessibility"
            rows={['Raycast', 'Ombrel', 'Zoom', '1Password']}
            on={['Raycast', 'Zoom']}
          />
        </Shell>
      )
  }
}

const TURN_ON = `Turn on ${PRODUCT}.`

/** The list in the macOS settings with the applications that may record. */
function SettingsList({ name, line }: { name: string; line: ReactNode }) {
  return (
    <Shell title={TURN_ON} line={line} note="Quit & Reopen if macOS asks">
      <MacList title={name} rows={['Zoom', 'Ombrel', 'Google Chrome', 'Loom']} on={['Zoom']} />
    </Shell>
  )
}

interface ShellProps {
  cap?: string
  title: string
  line: ReactNode
  /** A small remark at the bottom of the drawing. */
  note?: string
  children: ReactNode
}

function Shell({ cap = "What you'll see", title, line, note, children }: ShellProps) {
  return (
    <div className="flex h-full flex-col">
      <Caption>{cap}</Caption>
      <h2 className="mt-6 text-xl font-semibold text-ink">{title}</h2>
      <p className="mt-1.5 text-muted">{line}</p>
      {/* A screen reader skips the drawing, since the buttons in it are not real. */}
      <div
        aria-hidden
        className="relative mt-6 grid min-h-50 flex-1 place-items-center rounded-lg border border-line bg-canvas px-4 py-12"
      >
        {children}
        {note && (
          <span className="absolute bottom-3.5 rounded-full bg-card px-3 py-1 text-sm text-muted shadow-card">
            {note}
          </span>
        )}
      </div>
    </div>
  )
}

function Caption({ children }: { children: string }) {
  return <p className="flex h-8 items-center text-sm text-muted">{children}</p>
}
