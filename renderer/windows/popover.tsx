// The popover, the small window below the menu-bar icon. It starts a recording, and has buttons for the features that work in any
// application.

import {
  ArrowUpRight,
  AudioLines,
  Languages,
  type LucideIcon,
  MessageCircle,
  Play,
  Scissors,
  X,
} from 'lucide-react'
import { Suspense, useEffect, useRef } from 'react'
import { ASK_KEYS, RECORD_KEYS, SNAP_KEYS } from '../../src/shared/global-keys.ts'
import type { Texts } from '../../src/shared/interface-language.ts'
import { spokenLanguages } from '../../src/shared/languages.ts'
import { useKeysHeldByOthers, useKeysWork } from '../app/global-keys.tsx'
import { lateScreen } from '../app/late-screen.tsx'
import { whenDrawn } from '../app/when-drawn.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { ombrel } from '../ombrel.ts'
import { NativeSelect } from '../ui/fields/native-select.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { KeyCap } from '../ui/key-cap.tsx'
import { useLanguage } from '../ui/language.ts'
import { isMac } from '../ui/machine.ts'
import { PlainButton } from '../ui/plain-button.tsx'
import { shortcutHint } from '../ui/shortcut.ts'
import { StartError } from './popover-start-error.tsx'
import {
  checkSignIn,
  hidePopover,
  readDictationSettings,
  readLanguageSettings,
  setLanguage,
  startMeeting,
  usePopover,
} from './popover-state.ts'

/** The window's height for the views that fill it. The height of the home view depends on its content. */
const HEIGHTS = { signedOut: 460, languagePick: 480 }

/**
 * Components read TEXTS[useLanguage()] without a fallback, so a key that is added to one language
 * has to be added to the other as well.
 */
const TEXTS = {
  en: {
    slogan: 'With you in every meeting',
    close: 'Close (Esc)',
    openMain: 'Open main window',
    start: 'Start meeting notes',
    starting: 'Starting…',
    language: 'Language',
    fromAnyApp: 'From any app',
    // A function, because the sentence is built around the label of each button: "Snap" becomes
    // "Snap — works from any app".
    works: (label: string) => `${label} — works from any app`,
  },
  zh: {
    slogan: '每场会议都陪着你',
    close: '关闭（Esc）',
    openMain: '打开主窗口',
    start: '开始记录会议',
    starting: '正在开始…',
    language: '语言',
    fromAnyApp: '在任何应用里',
    works: (label: string) => `${label}——在任何应用里都能用`,
  },
}

/**
 * The picker's code is imported separately from the window's. PopoverWindow hands its fetchAhead
 * to whenDrawn, so that the code can be on its way before the user asks for a recording.
 */
const MeetingLanguagePicker = lateScreen(
  async () => (await import('./popover-language-picker.tsx')).MeetingLanguagePicker,
)
/**
 * This one is not fetched ahead. While its code loads, the Suspense in PopoverWindow has no
 * fallback and draws nothing.
 */
const PopoverSignedOut = lateScreen(async () => (await import('./popover-signed-out.tsx')).PopoverSignedOut)

/**
 * The keys are only drawn as key caps, and nothing here listens for them. A click goes through
 * run, whose failure runAndHide drops.
 */
interface Shortcut {
  label: Texts
  icon: LucideIcon
  keys: string[]
  /** The shortcut as it is registered with the system, to find out whether another application has taken it. */
  registered?: string
  /**
   * Marks the entries that disappear when dictation is switched off. An entry that works without
   * dictation leaves it out.
   */
  isDictation?: true
  run: () => Promise<void>
}

/**
 * The order here is the order in the two-column grid. The English label is also the React key, so
 * two entries must not share it.
 */
const FROM_ANY_APP: Shortcut[] = [
  {
    label: { en: 'Dictate', zh: '听写' },
    icon: AudioLines,
    keys: ['Ctrl'],
    isDictation: true,
    run: () => ombrel.dictation.trigger('fix'),
  },
  {
    label: { en: 'Translate', zh: '翻译' },
    icon: Languages,
    keys: ['Ctrl', 'Shift'],
    isDictation: true,
    run: () => ombrel.dictation.trigger('translate'),
  },
  {
    label: { en: 'Ask Ombrel', zh: '问 Ombrel' },
    icon: MessageCircle,
    keys: ['Ctrl', 'Space'],
    registered: ASK_KEYS,
    isDictation: true,
    run: () => ombrel.dictation.trigger('ask'),
  },
  {
    label: { en: 'Snap', zh: '截图' },
    icon: Scissors,
    keys: ['Ctrl', 'S'],
    registered: SNAP_KEYS,
    run: () => ombrel.snap.start(),
  },
]

/**
 * Only a definite false shows the signed-out screen. While signedIn is still null, the stored view
 * is drawn, so the signed-out screen does not flash before the first answer. The view itself is
 * left alone: with view "languagePick", signing out shows "signedOut", and signing in again brings
 * the picker back.
 */
export function PopoverWindow() {
  const screen = usePopover(({ signedIn, view }) => (signedIn === false ? 'signedOut' : view))
  // React calls the function that followPopover returns when the window's component goes away, and
  // the empty list keeps the listeners from being added again with each render.
  useEffect(followPopover, [])
  useEffect(() => whenDrawn(MeetingLanguagePicker.fetchAhead), [])
  useEffect(() => {
    // Home is left out because it measures its own content. A fixed height from here would compete
    // with that.
    if (screen !== 'home') askForHeight(HEIGHTS[screen])
  }, [screen])

  if (screen === 'home') return <Home />
  return <Suspense>{screen === 'signedOut' ? <PopoverSignedOut /> : <MeetingLanguagePicker />}</Suspense>
}

/**
 * Reads everything once at the start and again whenever the window gets the focus, because the
 * component stays mounted while the popover is hidden and would otherwise show old settings.
 */
function followPopover() {
  const refresh = () => {
    // The three reads do not wait for each other, and each one deals with its own failure, so one
    // that fails does not hold up the others.
    void checkSignIn()
    void readLanguageSettings()
    void readDictationSettings()
  }
  refresh()
  const onFocus = () => {
    // A reason from an earlier attempt must not greet the user when the popover opens again. It is
    // cleared before the reads, without waiting for their answers.
    usePopover.setState({ startError: null })
    refresh()
  }
  // The listener is on the window, so Escape also works in the picker and on the signed-out
  // screen, whichever element has the focus.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') hidePopover()
  }
  window.addEventListener('focus', onFocus)
  window.addEventListener('keydown', onKeyDown)
  // The account can change while the popover is open and no focus event follows. Only the sign-in
  // is asked for again, not the settings.
  const stopListening = ombrel.account.onConnectionsChanged(checkSignIn)
  return () => {
    window.removeEventListener('focus', onFocus)
    window.removeEventListener('keydown', onKeyDown)
    stopListening()
  }
}

function askForHeight(height: number) {
  ombrel.win.setPopoverHeight(height).catch(() => {})
}

/**
 * The outer element is as high as the window and scrolls, while the inner one is as high as its
 * content. The inner one has to be measured: the outer one would only give back the height that
 * was asked for before.
 */
function Home() {
  const texts = TEXTS[useLanguage()]
  const body = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // The observer also reports once when it begins to observe, which sets the first height. Later
    // reports come when, for example, a start error appears or the dictation buttons go.
    // offsetHeight includes the padding, which would otherwise be cut off.
    const resizes = new ResizeObserver(() => askForHeight(body.current!.offsetHeight))
    resizes.observe(body.current!)
    return () => resizes.disconnect()
  }, [])
  // The popover closes when it loses the focus. When it opens again, the next Enter must not press the button that was used last.
  useEffect(() => {
    // The element can take the focus from code because of its tabIndex of -1, which also keeps it
    // out of the Tab order.
    const begin = () => body.current!.focus()
    window.addEventListener('focus', begin)
    return () => window.removeEventListener('focus', begin)
  }, [])

  return (
    <div className="h-full overflow-y-auto bg-surface">
      <div ref={body} tabIndex={-1} className="p-4 outline-none">
        <header className="flex items-center gap-3">
          <BotAvatar size={30} />
          <div className="min-w-0 flex-1">
            <h1 className="text-lg font-semibold text-ink">
              <span className="text-accent">Om</span>brel
            </h1>
            <p className="text-sm text-muted">{texts.slogan}</p>
          </div>
          <IconButton
            label={texts.close}
            icon={<X size={16} />}
            onClick={hidePopover}
            className="-mt-2 -mr-1.5"
          />
        </header>
        <StartButton />
        <LanguageRow />
        <StartError />
        <FromAnyApp />
        <button
          type="button"
          onClick={() => runAndHide(ombrel.win.focusMain)}
          className="mt-3 -mb-1.5 flex h-7.5 w-full items-center justify-center gap-1 rounded-md text-muted transition-colors hover:bg-ink/6 hover:text-ink"
        >
          {texts.openMain}
          <ArrowUpRight size={14} aria-hidden />
        </button>
      </div>
    </div>
  )
}

function runAndHide(request: () => Promise<unknown>) {
  // The request is sent before the popover hides, and nobody waits for its answer. A failure is
  // not shown, since the popover is closing by then.
  request().catch(() => {})
  hidePopover()
}

/**
 * The button is disabled during a start and as long as the local service reports a problem. A
 * click either starts at once or opens the language picker, which startMeeting decides.
 */
function StartButton() {
  const texts = TEXTS[useLanguage()]
  const { starting, problem } = usePopover()
  const hasKeys = useKeysWork(RECORD_KEYS)
  return (
    <PlainButton
      disabled={starting || problem !== null}
      onClick={startMeeting}
      className="mt-4 flex h-11 w-full items-center gap-2.5 rounded-lg bg-accent px-4 text-lg font-medium text-on-accent transition-colors enabled:hover:bg-accent/88 enabled:active:bg-accent/78 disabled:opacity-70"
    >
      <Play size={14} fill="currentColor" aria-hidden />
      <span className="flex-1 text-left">{starting ? texts.starting : texts.start}</span>
      {hasKeys && <span className="text-sm font-normal opacity-90">{shortcutHint(RECORD_KEYS)}</span>}
    </PlainButton>
  )
}

/**
 * The choice shows at once, because setLanguage changes the state before it stores the setting. It
 * also outdates a settings read that is still running, so the old language cannot come back with a
 * late answer.
 */
function LanguageRow() {
  const interfaceLanguage = useLanguage()
  const { language: label } = TEXTS[interfaceLanguage]
  const language = usePopover((popover) => popover.language)
  return (
    <div className="mt-2 flex items-center justify-between pl-1 text-muted">
      {label}
      <NativeSelect
        label={label}
        value={language}
        options={spokenLanguages(interfaceLanguage)}
        onChange={setLanguage}
      />
    </div>
  )
}

function FromAnyApp() {
  const language = useLanguage()
  const { fromAnyApp, works } = TEXTS[language]
  // If another application holds a shortcut, only its key caps are left out. The button stays and
  // still works with a click.
  const held = useKeysHeldByOthers()
  const canDictate = usePopover((popover) => popover.canDictate)
  // canDictate begins as true, so all four buttons are drawn until the settings say otherwise.
  // With false, only Snap is left.
  const shown = FROM_ANY_APP.filter(({ isDictation }) => canDictate || !isDictation)
  return (
    <section className="mt-3">
      {isMac && (
        <h2 className="flex items-center gap-3 text-xs text-faint before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
          {fromAnyApp}
        </h2>
      )}
      <div className="mt-2.5 grid grid-cols-2 gap-2">
        {shown.map(({ label, icon: Icon, keys, registered, run }) => (
          <button
            key={label.en}
            type="button"
            title={isMac ? works(label[language]) : undefined}
            onClick={() => runAndHide(run)}
            className="flex items-start gap-2 rounded-md border border-line bg-card px-2.5 py-2 text-ink shadow-card transition-colors hover:bg-ink/4"
          >
            <Icon size={15} className="mt-0.5 shrink-0 text-muted" aria-hidden />
            <span className="text-left">
              {label[language]}
              <span className="mt-1 flex gap-0.75">
                {!held.includes(registered ?? '') && keys.map((key) => <KeyCap key={key}>{key}</KeyCap>)}
              </span>
            </span>
          </button>
        ))}
      </div>
    </section>
  )
}
