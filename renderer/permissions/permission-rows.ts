// What the panel says about each permission. The onboarding explains itself beside the panel, so there it is short.

import type { PermissionPane } from '../../src/shared/contract/system.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { hasTapMode, hearsCalls, isRefused, type Permissions } from './perm-summary.ts'
import { TEXTS } from './permission-texts.ts'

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
  language?: InterfaceLanguage
}

export function permissionRows(perm: Permissions, situation: Situation): PermissionRow[] {
  const { compact, requested, screenSkipped, language = 'en' } = situation
  const texts = TEXTS[language]
  const tapMode = hasTapMode(perm)
  const say = (full: string, short: string) => (compact ? short : full)
  const ask = (wasRefused: boolean, pane: PermissionPane, hint: string) =>
    wasRefused ? ({ cta: 'Open Settings', pane, hint } as const) : ({ cta: 'Allow' } as const)

  const rows: (PermissionRow | false)[] = [
    {
      id: 'mic',
      kind: 'mic',
      title: say(texts.mic, 'Your voice'),
      subtitle: say(texts.micMore, 'Microphone'),
      granted: perm.mic === 'granted',
      ...ask(isRefused(perm, 'mic'), 'mic', say(texts.micDenied, 'Turn on Ombrel under Microphone.')),
    },
    tapMode && {
      id: 'calls',
      kind: 'audio',
      title: say(texts.calls, 'The other side of the call'),
      subtitle: say(texts.audioMore, 'System audio · no video'),
      granted: hearsCalls(perm),
      ...ask(
        isRefused(perm, 'audio'),
        'audio',
        say(texts.audioDenied, 'Turn on Ombrel under System Audio Recording.'),
      ),
    },
    !tapMode && {
      id: 'calls',
      kind: 'screen',
      title: say(texts.calls, 'The other side of the call'),
      subtitle: say(texts.screenMore, 'Screen Recording · image stays local'),
      granted: hearsCalls(perm),
      cta: 'Open Settings',
      hint: requested.has('screen')
        ? say(texts.screenAsked, 'Turn on Ombrel in the list that opened.')
        : say(texts.screenOpens, ''),
    },
    !compact && {
      id: 'input',
      kind: 'input',
      title: texts.input,
      subtitle: texts.inputMore,
      granted: perm.inputMonitoring === 'granted',
      ...ask(isRefused(perm, 'inputMonitoring'), 'input', texts.inputDenied),
    },
    {
      id: 'speakers',
      kind: 'ax',
      title: say(texts.speakers, "Who's speaking"),
      subtitle: say(texts.speakersMore, 'Names from Zoom and Teams'),
      granted: perm.accessibility === 'granted',
      // Every request opens the pane too, so the second press is for somebody who closed it.
      cta: requested.has('ax') ? 'Open Settings' : 'Allow',
      hint: requested.has('ax')
        ? say(texts.speakersAsked, 'Turn on Ombrel in the list that opened.')
        : undefined,
    },
    tapMode && {
      id: 'slides',
      kind: 'screen',
      optional: true,
      title: say(texts.slides, 'The shared screen'),
      subtitle: say(texts.slidesMore, 'Screen Recording · local'),
      granted: perm.screen === 'granted',
      cta: 'Open Settings',
      hint: screenSkipped
        ? 'Asks again when someone shares a screen.'
        : requested.has('screen')
          ? texts.slidesAsked
          : undefined,
    },
    !compact && {
      id: 'browsers',
      kind: 'automation',
      title: texts.browsers,
      subtitle: texts.browsersMore,
      granted: perm.automation === 'granted',
      ...(perm.automation === 'not_running' && {
        hint: requested.has('automation') ? texts.browsersAsked : texts.browsersIdle,
      }),
      ...ask(isRefused(perm, 'automation'), 'automation', texts.browsersDenied),
    },
  ]
  return rows.filter((row) => row !== false)
}
