/*
 * Turns the state of screen reading into at most one line of interface text. `ScreenHints` gathers
 * that state, the length of the transcript and the language, `hintOf` picks the hint, and `Hint`
 * draws it with its buttons. The buttons call actions that change the shared store, and the
 * changed store renders the next hint, so no component here keeps state of its own.
 */
import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { useLive } from '../recording.ts'
import { allowScreen, dismissOffer, readWindowInFront, useScreenText } from './screen-reading.ts'
import { hintOf, type ScreenHint, whyAndWhere } from './screen-words.ts'

const TEXTS = {
  en: {
    allow: 'Allow',
    allowMore:
      'Opens System Settings → Screen & System Audio Recording. Turn on Ombrel there; reading starts by itself.',
    notNow: 'Not now',
    notNowMore: 'Not this meeting',
    permission: 'Reading the screen needs Screen Recording for Ombrel. ',
    settings: 'Open System Settings',
    settingsMore: 'Reading starts by itself once it is allowed there.',
    noWindow: 'No meeting window on screen. ',
    front: 'Read the window in front instead',
    frontMore:
      "This meeting only: read whatever window is in front (a presented deck, an app Ombrel doesn't recognise). Never Ombrel, mail, chat or password managers.",
  },
  zh: {
    allow: '允许',
    allowMore: '会打开「系统设置 → 屏幕与系统录音」。在那里打开 Ombrel，就会自动开始读取。',
    notNow: '以后再说',
    notNowMore: '这场会议先不用',
    permission: '读取屏幕需要允许 Ombrel 录制屏幕。',
    settings: '打开系统设置',
    settingsMore: '在那里允许后，会自动开始读取。',
    noWindow: '屏幕上没有会议窗口。',
    front: '改为读取最前面的窗口',
    frontMore:
      '只限这场会议：读取最前面的任何窗口（演示的幻灯片、Ombrel 认不出的应用）。绝不读取 Ombrel、邮件、聊天和密码管理器。',
  },
}

/** A line above the transcript with a hint about the reading of the shared screen, or with a question about it. */
export function ScreenHints() {
  const language = useLanguage()
  const state = useScreenText()
  // Selects just the count, so a store change that leaves it equal, such as a new interim
  // sentence, causes no render through this selector. It is 0 until the first state arrives.
  const heard = useLive(({ live }) => live?.segments.length ?? 0)
  const hint = hintOf(state, heard, language)
  // The wrapper stays in the page even without a hint, because screen readers announce changes
  // reliably only in a status region that already exists.
  return <div role="status">{hint && <Hint hint={hint} />}</div>
}

function Hint({ hint }: { hint: ScreenHint }): ReactNode {
  const language = useLanguage()
  const texts = TEXTS[language]
  // The kinds without a `text` need their own case. The default reads `hint.text`, so a new kind
  // that lacks it fails the type check there.
  switch (hint.kind) {
    case 'offer':
      return (
        <div className="flex items-center gap-2 border-b border-line bg-accent/10 py-1.5 pr-1.5 pl-3.5 text-sm text-accent">
          <p className="min-w-0 flex-1 text-pretty">{hint.text}</p>
          <Button size="sm" variant="accent" title={texts.allowMore} onClick={allowScreen}>
            {texts.allow}
          </Button>
          <IconButton
            label={texts.notNow}
            title={texts.notNowMore}
            size="sm"
            icon={<X size={14} />}
            onClick={dismissOffer}
          />
        </div>
      )
    // Also what remains after an offer was dismissed: the same action, without a button to dismiss
    // it.
    case 'permission':
      return (
        <Line>
          {texts.permission}
          <LinkButton title={texts.settingsMore} onClick={allowScreen}>
            {texts.settings}
          </LinkButton>
        </Line>
      )
    // The line goes away once the core's answer has `allowFront` set, which `hintOf` checks.
    case 'front':
      return (
        <Line>
          {texts.noWindow}
          <LinkButton title={texts.frontMore} onClick={readWindowInFront}>
            {texts.front}
          </LinkButton>
        </Line>
      )
    case 'error':
      return <Line>{hint.text}</Line>
    // Left for the default are 'privacy' and 'purpose', whose short text gets the full explanation
    // as its tooltip.
    default:
      return <Line title={whyAndWhere(language)}>{hint.text}</Line>
  }
}

function Line({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <p title={title} className="border-b border-line px-3.5 py-1.5 text-sm text-pretty text-muted">
      {children}
    </p>
  )
}
