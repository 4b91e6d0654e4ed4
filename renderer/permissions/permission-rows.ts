// The rows of the list of permissions: what each says, and what its button does. In the onboarding (`compact`) the texts are short,
// since the screen explains the permissions beside the list.

import type { PermissionPane } from '../../src/shared/contract/permissions.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { hearsCalls, isRefused, type Permissions, supportsAudioPermission } from './permission-summary.ts'
import { TEXTS } from './permission-texts.ts'

export type RequestKind = 'mic' | 'audio' | 'screen' | 'ax' | 'input' | 'automation'

export interface PermissionRow {
  id: 'mic' | 'calls' | 'input' | 'speakers' | 'slides' | 'browsers'
  title: string
  /** Why Ombrel asks for it. */
  subtitle: string
  /** Tells the user what to do now. Shown instead of the subtitle. */
  hint?: string
  granted: boolean
  cta: 'Allow' | 'Open Settings'
  kind: RequestKind
  /** Set after a refusal: the part of the macOS settings that the button opens. */
  pane?: PermissionPane
  optional?: boolean
}

interface Situation {
  compact: boolean
  /** The permissions that the user has asked for since the list is on the screen. */
  requested: ReadonlySet<RequestKind>
  screenSkipped: boolean
  language: InterfaceLanguage
}

export function permissionRows(perm: Permissions, situation: Situation): PermissionRow[] {
  const { compact, requested, screenSkipped, language } = situation
  const texts = TEXTS[language]
  const hasAudioPermission = supportsAudioPermission(perm)
  const say = (name: keyof typeof texts.short) => (compact ? texts.short : texts)[name]
  const ask = (wasRefused: boolean, pane: PermissionPane, hint: string) =>
    wasRefused ? ({ cta: 'Open Settings', pane, hint } as const) : ({ cta: 'Allow' } as const)

  const rows: (PermissionRow | false)[] = [
    {
      id: 'mic',
      kind: 'mic',
      title: say('mic'),
      subtitle: say('micMore'),
      granted: perm.mic === 'granted',
      ...ask(isRefused(perm, 'mic'), 'mic', say('micDenied')),
    },
    hasAudioPermission && {
      id: 'calls',
      kind: 'audio',
      title: say('calls'),
      subtitle: say('audioMore'),
      granted: hearsCalls(perm),
      ...ask(isRefused(perm, 'audio'), 'audio', say('audioDenied')),
    },
    !hasAudioPermission && {
      id: 'calls',
      kind: 'screen',
      title: say('calls'),
      subtitle: say('screenMore'),
      granted: hearsCalls(perm),
      cta: 'Open Settings',
      hint: requested.has('screen') ? say('screenAsked') : say('screenOpens'),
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
      title: say('speakers'),
      subtitle: say('speakersMore'),
      granted: perm.accessibility === 'granted',
      // Each request opens the macOS settings, so after the first one the button is for users who have closed them.
      cta: requested.has('ax') ? 'Open Settings' : 'Allow',
      hint: requested.has('ax') ? say('speakersAsked') : undefined,
    },
    hasAudioPermission && {
      id: 'slides',
      kind: 'screen',
      optional: true,
      title: say('slides'),
      subtitle: say('slidesMore'),
      granted: perm.screen === 'granted',
      cta: 'Open Settings',
      hint: screenSkipped ? texts.slidesSkipped : requested.has('screen') ? texts.slidesAsked : undefined,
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
  return rows
    .filter((row) => row !== false)
    .map((row) => (row.hint ? { ...row, hint: nameAsListed(row.hint, perm, language) } : row))
}

/** Ombrel's name in an instruction, with its quotes. In Chinese, the space before it goes too. */
const OWN_NAME = { en: /"?Ombrel"?/, zh: / ?[「“]?Ombrel[」”]?/ }

/** Puts the name that the macOS settings really list into an instruction that tells the user to turn on Ombrel there. */
export function nameAsListed(
  instruction: string,
  { listedAs }: Permissions,
  language: InterfaceLanguage,
): string {
  return listedAs ? instruction.replace(OWN_NAME[language], listedAs) : instruction
}
