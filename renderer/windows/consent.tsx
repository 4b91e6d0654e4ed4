// The card that reminds the user to tell the other participants about the recording. It appears before a recording starts, or
// when another program has started one.

import { Cloud, FileText, Mic, Monitor, Square, X } from 'lucide-react'
import { type ComponentProps, useEffect, useRef, useState } from 'react'
import type { ConsentPayload } from '../../src/shared/contract/consent.ts'
import type { RecordingSource } from '../../src/shared/contract/recording.ts'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import type { Texts } from '../../src/shared/interface-language.ts'
import { UNTITLED_MEETING } from '../../src/shared/meetings/meeting-titles.ts'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { followState } from '../app/late-answers.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { THIS_MAC } from '../ui/machine.ts'
import { shortcut } from '../ui/shortcut.ts'

/**
 * Keyed by each way a recording can start, plus 'outside', which Header uses for a recording that
 * is already running. Because the type is a Record over that union, a new RecordingSource without
 * a label here does not compile.
 */
const SOURCE_LABEL: Texts<Record<RecordingSource | 'outside', string>> = {
  en: {
    shortcut: `Started with ${shortcut(RECORD_KEYS)}`,
    popover: 'Started from the menu bar',
    setup: 'Started from Setup',
    banner: 'Started from the call banner',
    calendar: 'Started from your calendar',
    assistant: 'Started from Chat',
    outside: 'Started by an outside tool',
  },
  zh: {
    shortcut: `用 ${shortcut(RECORD_KEYS)} 开始`,
    popover: '从菜单栏开始',
    setup: '从会议设置开始',
    banner: '从通话横幅开始',
    calendar: '从日历开始',
    assistant: '从聊天开始',
    outside: '由外部工具开始',
  },
}

/**
 * Each fact carries both languages, and the card picks one with `text[language]`. The English text
 * also serves as the React key of its row, so no two facts may share it.
 */
const FACTS = [
  { icon: Mic, text: { en: 'Your microphone is captured', zh: '你的声音从麦克风录下' } },
  {
    icon: Monitor,
    text: {
      en: `The other side is captured from ${THIS_MAC.en}'s audio`,
      zh: `对方的声音从${THIS_MAC.zh}的音频录下`,
    },
  },
  { icon: Cloud, text: { en: 'Speech is transcribed by a cloud service', zh: '语音由云端服务转写' } },
  {
    icon: FileText,
    text: {
      en: 'Notes are stored here, and a language model reads them',
      zh: '笔记存在这里，写纪要时由语言模型读取',
    },
  },
]

/**
 * Two sets of words for one layout: `tellFirst`, `whyFirst`, `cancel`, `notNow`, `start` and
 * `everyTime` belong to a recording that still waits for an answer, the others to one that is
 * already running. The `mode` of the payload decides between them.
 */
const TEXTS = {
  en: {
    tellFirst: 'Before you record, tell everyone',
    tellNow: 'Recording has started — tell everyone',
    whyFirst:
      'Ombrel does not announce itself to the other participants. Let them know they are being recorded before you continue — in many places their consent is required by law.',
    whyNow:
      'An outside tool asked Ombrel to record this meeting. Ombrel does not announce itself to the other participants — if you have not told them yet, say so now, or end the recording.',
    cancel: 'Cancel',
    dismiss: 'Dismiss',
    notNow: 'Not now',
    start: "I've told them — start",
    everyTime:
      'Show this card before every recording (otherwise a short reminder appears in the live window)',
    end: 'End recording',
    ending: 'Ending…',
    again: 'Try again',
    told: "I've told them",
    notEnded: "Couldn't end it from here — use the live window.",
    turnOff: 'Turn these notices off in Settings → Recording & consent.',
  },
  zh: {
    tellFirst: '录音前，请告知所有人',
    tellNow: '录音已经开始——请告知所有人',
    whyFirst:
      'Ombrel 不会向其他参会者表明自己的存在。继续之前，请让他们知道会被录音——很多地方的法律要求征得他们同意。',
    whyNow:
      '一个外部工具让 Ombrel 录下这场会议。Ombrel 不会向其他参会者表明自己的存在——如果你还没告诉他们，请现在说，或者结束录音。',
    cancel: '取消',
    dismiss: '关闭',
    notNow: '以后再说',
    start: '已告知——开始',
    everyTime: '每次录音前都显示这张卡片（否则只在会议窗口里短暂提醒）',
    end: '结束录音',
    ending: '正在结束…',
    again: '重试',
    told: '已告知',
    notEnded: '在这里没能结束，请用会议窗口。',
    turnOff: '可以在「设置 → 录音与告知」里关闭这些提示。',
  },
}

export function ConsentNoticeWindow() {
  // Null until a payload arrives, and `show` accepts null as well. In both cases the window
  // renders nothing.
  const [payload, setPayload] = useState<ConsentPayload | null>(null)
  // Goes up with each payload and is the `key` of External. That card leaves its button busy after
  // a successful end, so when the count goes from 1 to 2, a fresh card replaces it with an idle
  // button and no old error.
  const [showings, setShowings] = useState(0)
  // Kept here and not in Pending, because the Enter key in `useKeys` has to send the same choice
  // as the confirm button.
  const [everyTime, setEveryTime] = useState(false)

  useEffect(() => {
    const show = (shown: ConsentPayload | null) => {
      setPayload(shown)
      setShowings((count) => count + 1)
      // Asked again for each payload, since the window outlives a single card and the setting may
      // have changed meanwhile. The card does not wait for the answer, and if the request fails,
      // the check box keeps its last value.
      ombrel.settings.getRecordingConsent().then(
        ({ consentEveryTime }) => setEveryTime(consentEveryTime),
        () => {},
      )
    }
    // What `followState` returns becomes the cleanup of this effect, which runs once per mount.
    return followState(ombrel.consent.info, ombrel.consent.onPayload, show)
  }, [])

  // This hook and `useLanguage` have to stand above the early return: React needs the same hooks
  // in each render, also while there is no payload.
  useKeys(payload, everyTime)
  const language = useLanguage()
  const texts = TEXTS[language]
  if (!payload) return null
  return (
    <div className="h-full px-2.5 pt-2 pb-3.5">
      <article
        // With this role, screen readers read the whole card, and not only the button with the focus.
        role="alertdialog"
        aria-labelledby="title"
        aria-describedby="warning"
        className="drag-region relative flex max-h-full animate-appear flex-col rounded-xl bg-surface px-5 pt-4.5 pb-4 shadow-float"
      >
        <Header payload={payload} />
        <p id="warning" className="mt-3 text-pretty text-ink">
          {payload.mode === 'pending' ? texts.whyFirst : texts.whyNow}
        </p>
        <ul className="mt-3 space-y-1.5 text-muted">
          {FACTS.map(({ icon: Icon, text }) => (
            <li key={text.en} className="flex items-center gap-2.5">
              <Icon size={14} className="shrink-0 text-faint" aria-hidden />
              <span className="text-balance">{text[language]}</span>
            </li>
          ))}
        </ul>
        <div className="mt-5">
          {payload.mode === 'pending' ? (
            <Pending everyTime={everyTime} onEveryTime={setEveryTime} />
          ) : (
            <External key={showings} sessionId={payload.sessionId} />
          )}
        </div>
      </article>
    </div>
  )
}

/**
 * The one way by which buttons and keys answer the card: true confirms, false dismisses.
 * `everyTime` goes along only when a pending recording is confirmed. Nothing here clears the
 * payload, and a failed call is dropped silently, so the card stays as it is.
 */
function decide(ok: boolean, options?: { everyTime: boolean }) {
  ombrel.consent.decide(ok, options).catch(() => {})
}

/** Enter confirms and Escape dismisses, wherever the focus is. */
function useKeys(payload: ConsentPayload | null, everyTime: boolean) {
  // The listener closes over `payload` and `everyTime`, so it is replaced when either changes. If
  // `everyTime` were not a dependency, ticking the box and pressing Enter would still send the old
  // false.
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.key === 'Escape') decide(false)
      // On a button, Enter already presses it and must not count twice.
      if (event.key !== 'Enter' || !payload || (event.target as Element).closest('button')) return
      // Only the pending card has the check box, so for a running recording no choice about the
      // setting is sent.
      if (payload.mode === 'pending') decide(true, { everyTime })
      else decide(true)
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [payload, everyTime])
}

function Header({ payload }: { payload: ConsentPayload }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const isPending = payload.mode === 'pending'
  // Only a pending payload is asked for its source. If that is empty, the line under the heading
  // shows the title alone, without the dot; with 'calendar' it ends in "· Started from your
  // calendar".
  const source = isPending ? payload.source : 'outside'
  return (
    <header className="flex items-center gap-3">
      <span className="relative shrink-0">
        <BotAvatar size={36} />
        <span className="absolute -right-1 -bottom-1 grid size-5 place-items-center rounded-full border-2 border-surface bg-accent text-on-accent">
          <Mic size={10} aria-hidden />
        </span>
      </span>
      <div className="min-w-0">
        <h1 id="title" className="pr-7 text-lg font-semibold text-ink">
          {isPending ? texts.tellFirst : texts.tellNow}
        </h1>
        <p className="truncate text-sm text-muted">
          <em className="font-medium text-ink not-italic">
            {shownTitle(payload.title || UNTITLED_MEETING, language)}
          </em>
          {source && ` · ${SOURCE_LABEL[language][source]}`}
        </p>
      </div>
      <IconButton
        label={isPending ? texts.cancel : texts.dismiss}
        size="sm"
        icon={<X size={15} />}
        onClick={() => decide(false)}
        className="absolute top-3 right-3"
      />
    </header>
  )
}

/**
 * The tick travels only with the confirmation. "Not now" sends a bare false, so a box changed
 * before it is not passed on.
 */
function Pending({ everyTime, onEveryTime }: { everyTime: boolean; onEveryTime: (on: boolean) => void }) {
  const texts = TEXTS[useLanguage()]
  return (
    <>
      <div className="flex justify-end gap-2">
        <Button onClick={() => decide(false)}>{texts.notNow}</Button>
        <ConfirmButton icon={<Mic size={14} aria-hidden />} onClick={() => decide(true, { everyTime })}>
          {texts.start}
        </ConfirmButton>
      </div>
      <div className="mt-3 text-sm text-muted">
        <CheckBox checked={everyTime} onChange={onEveryTime}>
          {texts.everyTime}
        </CheckBox>
      </div>
    </>
  )
}

function External({ sessionId }: { sessionId: string }) {
  const texts = TEXTS[useLanguage()]
  const [busy, setBusy] = useState(false)
  const [endErr, setEndErr] = useState(false)

  // Success leaves `busy` set, so the button keeps saying "Ending…" and cannot invite a second
  // attempt; a new payload resets it through the `key`. Failure clears `busy`, and the button then
  // offers "Try again" above the error text.
  async function endRecording() {
    setBusy(true)
    setEndErr(false)
    try {
      // The session of this payload is named explicitly, so the request refers to the recording
      // the card is about. It does not pass through `decide`.
      await ombrel.consent.endRecording(sessionId)
    } catch {
      setEndErr(true)
      setBusy(false)
    }
  }

  return (
    <>
      <div className="flex justify-end gap-2">
        <Button
          variant="danger"
          icon={<Square size={10} fill="currentColor" aria-hidden />}
          busy={busy}
          onClick={endRecording}
        >
          {busy ? texts.ending : endErr ? texts.again : texts.end}
        </Button>
        <ConfirmButton onClick={() => decide(true)}>{texts.told}</ConfirmButton>
      </div>
      {endErr && (
        <p role="alert" className="mt-2 text-right text-sm text-danger">
          {texts.notEnded}
        </p>
      )}
      <p className="mt-3 text-sm text-muted">{texts.turnOff}</p>
    </>
  )
}

/** The button that confirms. It gets the focus when the card opens. */
function ConfirmButton(props: ComponentProps<typeof Button>) {
  const button = useRef<HTMLButtonElement>(null)
  // Runs only on mount. With the focus here, Enter presses this button natively, and `useKeys`
  // skips the key because its target lies in a button, so a single decision is sent.
  useEffect(() => button.current?.focus(), [])
  return <Button ref={button} variant="accent" {...props} />
}
