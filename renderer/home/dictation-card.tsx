/*
 * Shows the dictation modes on Home, each with a button that starts it, its keys and, where there
 * is one, a choice of language. Settings come from the saved settings and changes go back through
 * their store function. useHotkeyPermissions asks the system for the macOS permissions, and
 * missingPermission turns the answers into at most one warning. The same value then picks the text
 * of the warning and the settings pane that it opens.
 */
import { Mic } from 'lucide-react'
import { type ReactNode, useEffect } from 'react'
import type { DictationMode } from '../../src/shared/contract/dictation.ts'
import type { DictationSettings } from '../../src/shared/contract/settings.ts'
import { ASK_KEYS } from '../../src/shared/global-keys.ts'
import { useKeysWork } from '../app/global-keys.tsx'
import { useSavedSettings } from '../app/saved-settings.ts'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { DICTATION_LANGS, TRANSLATE_TARGETS } from '../dictation/dictation-languages.ts'
import { DICTATION_OFF, dictationSettings, useHasDictationKeys } from '../dictation/dictation-settings.ts'
import { ombrel } from '../ombrel.ts'
import { Select } from '../ui/fields/select.tsx'
import { KeyCap } from '../ui/key-cap.tsx'
import { useLanguage } from '../ui/language.ts'
import { PlainButton } from '../ui/plain-button.tsx'
import { ActionCard } from './action-card.tsx'
import { keepAnswer, useLastKnown } from './last-known.ts'
import { TextLink } from './text-link.tsx'

const TEXTS = {
  en: {
    title: 'Voice dictation',
    configure: 'Configure',
    recording: 'Meeting notes are recording — voice input is back when they end.',
    missing: {
      input: 'Turn on the hotkeys — allow Ombrel under Input Monitoring in System Settings.',
      ax: 'Hotkeys are off — enable Accessibility in System Settings, then they work instantly.',
    },
    dictate: 'Dictate',
    spoken: 'Spoken language',
    translate: 'Translate',
    target: 'Translate to',
    ask: 'Ask',
    inChat: 'In Chat',
    noKeys: 'Off — enable in Settings',
    start: 'Click to start — click again (or tap the keys) to finish',
    notChanged: "Couldn't change the language — try again.",
  },
  zh: {
    title: '语音听写',
    configure: '设置',
    recording: '正在记录会议——结束后就能继续用语音输入。',
    missing: {
      input: '打开快捷键——请在系统设置的「输入监控」中允许 Ombrel。',
      ax: '快捷键没有打开——请在系统设置中打开「辅助功能」，马上就能用。',
    },
    dictate: '听写',
    spoken: '说话的语言',
    translate: '翻译',
    target: '翻译成',
    ask: '提问',
    inChat: '在聊天里回答',
    noKeys: '快捷键已关闭——可以在设置中打开',
    start: '点一下开始——再点一下（或轻按快捷键）结束',
    notChanged: '没能更改语言——请再试一次。',
  },
}

export function DictationCard() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const { settings, store } = useSavedSettings(dictationSettings)
  const setView = useApp((app) => app.setView)
  const recording = useApp(isRecording)
  const { accessibility, lacksInputMonitoring } = useHotkeyPermissions()

  // Until the settings have been read, dictation counts as on, so the rows don't flash as
  // disabled.
  const isOn = settings?.enabled ?? true
  const hasHotkeys = useHasDictationKeys()
  // Asking has keys of its own that can fail separately, so its row shows key caps only while they
  // work.
  const hasAskKeys = useKeysWork(ASK_KEYS)
  // The function stands further down but is hoisted. This call must stay below the constants that
  // it reads, or it would throw.
  const missing = missingPermission()

  // The store function answers with something truthy on success. Otherwise the user gets a
  // message.
  async function changeSettings(changes: Partial<DictationSettings>) {
    if (await store(changes)) return
    showActionToast(texts.notChanged, 'error')
  }

  // Accessibility comes first: if it is denied, that is the only warning, whatever Input
  // Monitoring says. An accessibility that is not known yet gives no warning at all. The one about
  // Input Monitoring needs loaded settings, working keys and granted accessibility, so that nobody
  // is sent to the system settings for hotkeys that are turned off.
  function missingPermission(): 'ax' | 'input' | null {
    if (accessibility === 'denied') return 'ax'
    const needsInput = settings && hasHotkeys && accessibility === 'granted'
    return needsInput && lacksInputMonitoring ? 'input' : null
  }

  return (
    <ActionCard
      title={texts.title}
      icon={Mic}
      aside={<TextLink onClick={() => setView('settings')}>{texts.configure}</TextLink>}
    >
      {recording && <p className="mb-2 text-muted">{texts.recording}</p>}
      {missing && (
        <button
          type="button"
          onClick={() => void ombrel.permissions.openPane(missing)}
          className="mb-2 rounded-md bg-accent/10 px-2.5 py-1.5 text-left text-sm text-accent transition-colors hover:bg-accent/16"
        >
          {texts.missing[missing]}
        </button>
      )}
      <ul>
        <ModeRow mode="fix" isOn={isOn} label={texts.dictate} keys={['Ctrl']}>
          <Select
            quiet
            label={texts.spoken}
            value={settings?.language ?? 'mixed'}
            options={DICTATION_LANGS.map(({ value, short }) => ({ value, label: short[language] }))}
            onChange={(spoken) => void changeSettings({ language: spoken })}
          />
        </ModeRow>
        <ModeRow mode="translate" isOn={isOn} label={texts.translate} keys={['Ctrl', 'Shift']}>
          <Select
            quiet
            label={texts.target}
            value={settings?.translateTarget ?? 'auto'}
            options={TRANSLATE_TARGETS.map(({ value, short }) => ({ value, label: `→ ${short[language]}` }))}
            onChange={(translateTarget) => void changeSettings({ translateTarget })}
          />
        </ModeRow>
        <ModeRow mode="ask" isOn={isOn} label={texts.ask} keys={hasAskKeys ? ['Ctrl', 'Space'] : []}>
          <span className="px-2 text-faint">{texts.inChat}</span>
        </ModeRow>
      </ul>
      {!hasHotkeys && (
        <p className="mt-2 text-sm text-muted">{isOn ? texts.noKeys : DICTATION_OFF[language]}</p>
      )}
    </ActionCard>
  )
}

/**
 * The children stand beside the button and not inside it, so choosing a language doesn't start a
 * dictation. When dictation is off, only the button is disabled; the language can still be
 * changed.
 */
function ModeRow({
  mode,
  label,
  keys,
  isOn,
  children,
}: {
  mode: DictationMode
  isOn: boolean
  label: string
  /**
   * Each entry also serves as the React key, so a row can't list the same key twice. An empty list
   * shows no caps.
   */
  keys: string[]
  children: ReactNode
}) {
  // The hint about clicking is shown only when a click does something.
  const { start } = TEXTS[useLanguage()]
  return (
    <li className="-mx-2 flex flex-wrap items-center justify-end rounded-md pr-1 transition-colors hover:bg-ink/4">
      <PlainButton
        title={isOn ? start : undefined}
        disabled={!isOn}
        onClick={() => void ombrel.dictation.trigger(mode)}
        className="flex h-10 flex-auto items-center gap-1 rounded-md px-2 text-left disabled:opacity-45"
      >
        <span className="mr-1.5 font-medium text-ink">{label}</span>
        {keys.map((key) => (
          <KeyCap key={key}>{key}</KeyCap>
        ))}
      </PlainButton>
      {children}
    </li>
  )
}

const ACCESSIBILITY_POLL_MS = 5000

/** The macOS permissions that the hotkeys need. Checks accessibility until it is granted, since the user may be granting it now. */
function useHotkeyPermissions() {
  // Both values come from what was last known, so the card can show an earlier answer while it
  // asks anew. The effects below pass their answers to keepAnswer under the same names.
  const { accessibility, lacksInputMonitoring } = useLastKnown()

  // Asked once each time the card appears, unlike accessibility. Only an explicit 'denied' counts
  // as lacking, so any other status brings no warning.
  useEffect(() => {
    const status = ombrel.permissions.auxStatus()
    keepAnswer(
      'lacksInputMonitoring',
      status.then(({ inputMonitoring }) => inputMonitoring === 'denied'),
    )
  }, [])

  // The effect depends on this boolean rather than on the status itself, so a change from unknown
  // to denied doesn't restart the timer. Once access is granted, the cleanup stops the timer and
  // the new run returns at once. If the value ever stops being 'granted', the checks begin again.
  const isGranted = accessibility === 'granted'
  useEffect(() => {
    if (isGranted) return
    const look = () => {
      const status = ombrel.permissions.accessibilityStatus()
      keepAnswer(
        'accessibility',
        status.then((answer) => answer.accessibility),
      )
    }
    // The interval fires for the first time after 5 seconds, so the first look is made by hand.
    look()
    const timer = setInterval(look, ACCESSIBILITY_POLL_MS)
    return () => clearInterval(timer)
  }, [isGranted])

  return { accessibility, lacksInputMonitoring }
}
