import { Mic } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import type { DictationMode } from '../../src/shared/contract/dictation.ts'
import type { PermissionPane } from '../../src/shared/contract/permissions.ts'
import type { DictationSettings } from '../../src/shared/contract/settings.ts'
import { ASK_KEYS } from '../../src/shared/global-keys.ts'
import { useKeysWork } from '../app/global-keys.ts'
import { useSavedSettings } from '../app/saved-settings.ts'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { DICTATION_LANGS, TRANSLATE_TARGETS } from '../dictation/dictation-languages.ts'
import { dictationSettings, useHasDictationKeys } from '../dictation/dictation-settings.ts'
import { ombrel } from '../ombrel.ts'
import { Select } from '../ui/fields/select.tsx'
import { KeyCap } from '../ui/key-cap.tsx'
import { ActionCard } from './action-card.tsx'
import { TextLink } from './text-link.tsx'

const LANGUAGES = DICTATION_LANGS.map(({ value, short }) => ({ value, label: short }))
const TARGETS = TRANSLATE_TARGETS.map(({ value, short }) => ({ value, label: `→ ${short}` }))

export function DictationCard() {
  const { settings, store } = useSavedSettings(dictationSettings)
  const setView = useApp((app) => app.setView)
  const recording = useApp(isRecording)
  const { accessibility, lacksInputMonitoring } = useHotkeyPermissions()

  const isOn = settings?.enabled ?? true
  const hasHotkeys = useHasDictationKeys()
  const hasAskKeys = useKeysWork(ASK_KEYS)
  const missing = missingPermission()

  async function changeSettings(changes: Partial<DictationSettings>) {
    if (await store(changes)) return
    showActionToast("Couldn't change the language — try again.", 'error')
  }

  function missingPermission(): PermissionPane | null {
    if (accessibility === 'denied') return 'ax'
    const needsInput = settings && hasHotkeys && accessibility === 'granted'
    return needsInput && lacksInputMonitoring ? 'input' : null
  }

  return (
    <ActionCard
      title="Voice dictation"
      icon={Mic}
      aside={<TextLink onClick={() => setView('settings')}>Configure</TextLink>}
    >
      {recording && (
        <p className="mb-2 text-muted">Meeting notes are recording — voice input is back when they end.</p>
      )}
      {missing && (
        <button
          type="button"
          onClick={() => void ombrel.permissions.openPane(missing)}
          className="mb-2 rounded-md bg-accent/10 px-2.5 py-1.5 text-left text-sm text-accent transition-colors hover:bg-accent/16"
        >
          {missing === 'input'
            ? 'Turn on the hotkeys — allow Ombrel under Input Monitoring in System Settings.'
            : 'Hotkeys are off — enable Accessibility in System Settings, then they work instantly.'}
        </button>
      )}
      <ul>
        <ModeRow mode="fix" label="Dictate" keys={['Ctrl']}>
          <Select
            quiet
            label="Spoken language"
            value={settings?.language ?? 'mixed'}
            options={LANGUAGES}
            onChange={(language) => void changeSettings({ language })}
          />
        </ModeRow>
        <ModeRow mode="translate" label="Translate" keys={['Ctrl', 'Shift']}>
          <Select
            quiet
            label="Translate to"
            value={settings?.translateTarget ?? 'auto'}
            options={TARGETS}
            onChange={(translateTarget) => void changeSettings({ translateTarget })}
          />
        </ModeRow>
        <ModeRow mode="ask" label="Ask" keys={hasAskKeys ? ['Ctrl', 'Space'] : []}>
          <span className="px-2 text-faint">In Chat</span>
        </ModeRow>
      </ul>
      {!hasHotkeys && (
        <p className="mt-2 text-sm text-muted">
          {isOn ? 'Off — enable in Settings' : 'Dictation is turned off — enable it in Settings.'}
        </p>
      )}
    </ActionCard>
  )
}

function ModeRow({
  mode,
  label,
  keys,
  children,
}: {
  mode: DictationMode
  label: string
  keys: string[]
  children: ReactNode
}) {
  return (
    <li className="-mx-2 flex h-10 items-center rounded-md pr-1 transition-colors hover:bg-ink/4">
      <button
        type="button"
        title="Click to start — click again (or tap the keys) to finish"
        onClick={() => void ombrel.dictation.trigger(mode)}
        className="flex h-full min-w-0 flex-1 items-center gap-1 rounded-md px-2 text-left"
      >
        <span className="mr-1.5 font-medium text-ink">{label}</span>
        {keys.map((key) => (
          <KeyCap key={key}>{key}</KeyCap>
        ))}
      </button>
      {children}
    </li>
  )
}

const ACCESSIBILITY_POLL_MS = 5000

/** The macOS permissions that the hotkeys need. Checks accessibility until it is granted, since the user may be granting it now. */
function useHotkeyPermissions() {
  const [accessibility, setAccessibility] = useState<'granted' | 'denied' | null>(null)
  const [lacksInputMonitoring, setLacksInputMonitoring] = useState(false)

  useEffect(() => {
    ombrel.permissions.auxStatus().then(
      ({ inputMonitoring }) => setLacksInputMonitoring(inputMonitoring === 'denied'),
      () => {},
    )
  }, [])

  const isGranted = accessibility === 'granted'
  useEffect(() => {
    if (isGranted) return
    const look = () => {
      ombrel.permissions.accessibilityStatus().then(
        (status) => setAccessibility(status.accessibility),
        () => {},
      )
    }
    look()
    const timer = setInterval(look, ACCESSIBILITY_POLL_MS)
    return () => clearInterval(timer)
  }, [isGranted])

  return { accessibility, lacksInputMonitoring }
}
