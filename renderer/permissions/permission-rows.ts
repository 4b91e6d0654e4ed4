// What the panel says about each permission. The onboarding explains itself beside the panel, so there it is short.

import type { PermissionPane } from '../../src/shared/contract/system.ts'
import { shortcut } from '../ui/shortcut.ts'
import { hasTapMode, hearsCalls, isRefused, type Permissions } from './perm-summary.ts'

export type RequestKind = 'mic' | 'audio' | 'screen' | 'ax' | 'input' | 'automation'

export interface PermissionRow {
  id: 'mic' | 'calls' | 'input' | 'speakers' | 'slides' | 'browsers'
  title: string
  /** Why Ombrel asks for it. */
  subtitle: string
  /** What to do now; it takes the subtitle's place. */
  hint?: string
  granted: boolean
  cta: 'Allow' | 'Open Settings'
  kind: RequestKind
  /** Set after a refusal: the button leads to this part of the system settings. */
  pane?: PermissionPane
  optional?: boolean
}

interface Situation {
  compact: boolean
  /** What was asked for since the panel is on screen. */
  requested: ReadonlySet<RequestKind>
  screenSkipped: boolean
}

export function permissionRows(perm: Permissions, situation: Situation): PermissionRow[] {
  const { compact, requested, screenSkipped } = situation
  const tapMode = hasTapMode(perm)
  const say = (full: string, short: string) => (compact ? short : full)
  const ask = (wasRefused: boolean, pane: PermissionPane, hint: string) =>
    wasRefused ? ({ cta: 'Open Settings', pane, hint } as const) : ({ cta: 'Allow' } as const)

  const rows: (PermissionRow | false)[] = [
    {
      id: 'mic',
      kind: 'mic',
      title: say('Hear your voice', 'Your voice'),
      subtitle: say(
        'Microphone — dictation and your side of meetings; audio is streamed to a speech provider for transcription and comes back as text',
        'Microphone',
      ),
      granted: perm.mic === 'granted',
      ...ask(
        isRefused(perm, 'mic'),
        'mic',
        say(
          'Denied earlier — flip it on under Privacy & Security → Microphone, then it turns green here.',
          'Turn on Ombrel under Microphone.',
        ),
      ),
    },
    tapMode && {
      id: 'calls',
      kind: 'audio',
      title: say('Hear the other side of calls', 'The other side of the call'),
      subtitle: say(
        'System Audio Recording — the sound of the call, transcribed in the cloud and returned as text. No video, nothing kept.',
        'System audio · no video',
      ),
      granted: hearsCalls(perm),
      ...ask(
        isRefused(perm, 'audio'),
        'audio',
        say(
          'Denied earlier — allow Ombrel under Privacy & Security → Screen & System Audio Recording → System Audio Recording Only.',
          'Turn on Ombrel under System Audio Recording.',
        ),
      ),
    },
    !tapMode && {
      id: 'calls',
      kind: 'screen',
      title: say('Hear the other side of calls', 'The other side of the call'),
      subtitle: say(
        `Screen Recording — how Ombrel hears the other side of a call on this macOS, reads shared slides as text (Apple's on-device recognition, image discarded) and takes ${shortcut('Control+S')} snaps. No video is ever recorded.`,
        'Screen Recording · image stays local',
      ),
      granted: hearsCalls(perm),
      cta: 'Open Settings',
      hint: requested.has('screen')
        ? say(
            'In the Screen Recording list that just opened, turn on "Ombrel" — and Quit & Reopen if macOS asks. This row turns green by itself.',
            'Turn on Ombrel in the list that opened.',
          )
        : say(
            'Opens System Settings → Screen Recording. Turn on "Ombrel" there — this row updates by itself.',
            '',
          ),
    },
    !compact && {
      id: 'input',
      kind: 'input',
      title: 'Hear the dictation hotkeys',
      subtitle: 'Input Monitoring — notice your Ctrl / fn taps in any app, so speak-to-type works everywhere',
      granted: perm.inputMonitoring === 'granted',
      ...ask(
        isRefused(perm, 'inputMonitoring'),
        'input',
        'Denied earlier — flip Ombrel on under Privacy & Security → Input Monitoring.',
      ),
    },
    {
      id: 'speakers',
      kind: 'ax',
      title: say("See who's speaking, paste where you're typing", "Who's speaking"),
      subtitle: say(
        'Accessibility — read the speaker names Zoom and Teams show, and drop dictated text where your cursor is',
        'Names from Zoom and Teams',
      ),
      granted: perm.accessibility === 'granted',
      // Every request opens the pane too, so the second press is for somebody who closed it.
      cta: requested.has('ax') ? 'Open Settings' : 'Allow',
      hint: requested.has('ax')
        ? say(
            'Toggle Ombrel on under Accessibility in System Settings, then it turns green here.',
            'Turn on Ombrel in the list that opened.',
          )
        : undefined,
    },
    tapMode && {
      id: 'slides',
      kind: 'screen',
      optional: true,
      title: say('Read the shared screen', 'The shared screen'),
      subtitle: say(
        `Screen Recording — read shared slides with Apple's on-device text recognition (the image is discarded on this Mac; only the text joins the notes) and take ${shortcut('Control+S')} snaps. No video is ever recorded.`,
        'Screen Recording · local',
      ),
      granted: perm.screen === 'granted',
      cta: 'Open Settings',
      hint: screenSkipped
        ? 'Asks again when someone shares a screen.'
        : requested.has('screen')
          ? 'Turn on Ombrel in the list that opened.'
          : undefined,
    },
    !compact && {
      id: 'browsers',
      kind: 'automation',
      title: 'Spot meetings in your browser',
      subtitle:
        'Automation — ask the browser which tab is a call (Meet, Zoom web), so notes can offer to start',
      granted: perm.automation === 'granted',
      ...(perm.automation === 'not_running' && {
        hint: requested.has('automation')
          ? 'No browser open to ask — start Chrome or Safari, then Allow.'
          : 'Asks the browsers you have open; nothing runs without one.',
      }),
      ...ask(
        isRefused(perm, 'automation'),
        'automation',
        'Denied earlier — allow Ombrel under Privacy & Security → Automation.',
      ),
    },
  ]
  return rows.filter((row) => row !== false)
}
