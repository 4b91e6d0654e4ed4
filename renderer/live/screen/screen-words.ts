// The texts about the reading of the shared screen: the status beside its switch, the tooltip and the hints.

import type { ScreenTextState } from '../../../src/shared/contract/screen-text.ts'
import { counted } from '../../../src/shared/counts.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { clip } from '../../../src/shared/text.ts'
import { THIS_MAC } from '../../ui/machine.ts'
import { MOST_HINTS, type ScreenText } from './screen-reading.ts'

/**
 * Both languages need the same keys, since callers index by language and then use any key. The
 * interval of 6 s is written out in `reads` and `offer` in each language, so a change to it has to
 * be made in all of them.
 */
const TEXTS = {
  en: {
    whyAndWhere: `It helps the summary spell names, products and numbers the way your slides and docs write them, and know what was being shown. Read on ${THIS_MAC.en}, text only — no screenshot is ever kept. The text is stored on ${THIS_MAC.en} with the meeting and its Knowledge page, and goes to the AI the way the transcript does: for the summary, and when you ask Ombrel about this meeting or what it remembers.`,
    notReading: 'not reading',
    starting: 'starting…',
    meetingWindow: 'the meeting window',
    inFront: ' (the window in front — no meeting app is on screen)',
    // `where` arrives with its quotation marks and `problem` with its own separator, or empty. One
    // line and the error 'x' end in "1 line so far · x. ".
    reads: (where: string, lines: number, problem: string) =>
      `Every 6 s Ombrel reads the text on ${where} — ${counted(lines, 'line')} so far${problem}. `,
    switchOff: ' Switch off for this meeting here, or for all meetings in Settings.',
    needsPermission:
      'Reading the screen needs Screen Recording for Ombrel — System Settings → Privacy & Security → Screen Recording. Then switch this on.',
    offer: 'Read the shared screen: every 6 s Ombrel reads the text on the meeting window (slides, docs). ',
    privacy: `Screen read on ${THIS_MAC.en} into text, for better notes. No picture is uploaded.`,
    purpose: 'Text only, no picture is kept — helps the summary get names and terms right.',
    // An empty name counts as unknown, just like a missing one. The space at the end separates the
    // sentence from `readSlides`, which follows it.
    sharing: (who?: string) => (who ? `${who} is sharing a screen. ` : 'A screen is being shared. '),
    readSlides: `Read the slides into the notes? Text only, recognized on ${THIS_MAC.en} — no image leaves it.`,
  },
  zh: {
    whyAndWhere: `这样纪要就能按幻灯片和文档里的写法写对名字、产品和数字，也知道当时在看什么。只在${THIS_MAC.zh}上读成文字——绝不保留截图。文字和会议、它的知识页面一起存在${THIS_MAC.zh}上，并像转写一样交给 AI：写纪要时，以及你问 Ombrel 这场会议或它记得什么时。`,
    notReading: '没在读取',
    starting: '正在开始…',
    meetingWindow: '会议窗口',
    inFront: '（最前面的窗口——屏幕上没有会议应用）',
    reads: (where: string, lines: number, problem: string) =>
      `Ombrel 每 6 秒读取一次${where}里的文字——到现在 ${lines} 行${problem}。`,
    switchOff: '在这里可以为这场会议关闭，在「设置」里可以为所有会议关闭。',
    needsPermission:
      '读取屏幕需要允许 Ombrel 录制屏幕——「系统设置 → 隐私与安全性 → 屏幕录制」。然后打开这个开关。',
    offer: '读取共享的屏幕：Ombrel 每 6 秒读取一次会议窗口里的文字（幻灯片、文档）。',
    privacy: `屏幕在${THIS_MAC.zh}上读成文字，让笔记更完整。不上传图片。`,
    purpose: '只留文字，不留图片——让纪要写对名字和术语。',
    sharing: (who?: string) => (who ? `${who}正在共享屏幕。` : '有人在共享屏幕。'),
    readSlides: `把幻灯片读进笔记吗？只读文字，在${THIS_MAC.zh}上识别——图片不会传出去。`,
  },
}

export const whyAndWhere = (language: InterfaceLanguage) => TEXTS[language].whyAndWhere

/**
 * Limits only the status beside the switch; the tooltip shows the whole title.
 */
const WINDOW_LENGTH = 24

/** Returns the short text beside the switch. */
export function statusOf(screen: ScreenTextState | null, language: InterfaceLanguage): string {
  const { notReading, starting } = TEXTS[language]
  // The order of these checks decides what wins: an error hides the count, and a reader that is
  // still starting or idle shows no count either. Without a window title the count stands alone,
  // such as "0".
  if (!screen?.on) return ''
  if (screen.error) return notReading
  if (screen.warming) return starting
  if (screen.idle) return ''
  return screen.window ? `${clip(screen.window, WINDOW_LENGTH)} · ${screen.lines}` : String(screen.lines)
}

/**
 * Builds the tooltip of the switch. While reading is on, it tells what is read, why, and how to
 * turn it off; otherwise it says what is needed or offered. Null is treated as off, so there is a
 * tooltip even before the core has answered.
 */
export function explain(screen: ScreenTextState | null, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  if (screen?.on) {
    const { window, frontWindow, lines, error } = screen
    // Only a real title is put in quotation marks. The note about the window in front is added
    // with or without a title.
    const where = (window ? `"${window}"` : texts.meetingWindow) + (frontWindow ? texts.inFront : '')
    return texts.reads(where, lines, error ? ` · ${error}` : '') + texts.whyAndWhere + texts.switchOff
  }
  return screen?.needsPermission ? texts.needsPermission : texts.offer + texts.whyAndWhere
}

/** At most one hint is shown at a time, below the switch. */
export type ScreenHint =
  { kind: 'offer' | 'error' | 'privacy' | 'purpose'; text: string } | { kind: 'permission' | 'front' }

/**
 * The purpose hint shows with 0 to 2 lines in the transcript and is gone from the third on.
 */
const FIRST_LINES = 3
/** If Ombrel can't see whether a screen is shared, it assumes so after this many lines of the transcript. */
const LIKELY_LINES = 6
/**
 * Compared with a count that is remembered across meetings, so after two dismissals no later
 * meeting makes the offer again.
 */
const MOST_DISMISSALS = 2

/** `heard` is the number of lines in the transcript. */
export function hintOf(state: ScreenText, heard: number, language: InterfaceLanguage): ScreenHint | null {
  const { screen, hintSeen } = state
  if (!screen) return null
  // The error comes before the check of `on`, because it also tells why the reading has stopped by itself.
  if (screen.error) return { kind: 'error', text: screen.error }
  // Off with permission granted gives no hint. Without permission, the offer takes precedence over
  // the plain permission line.
  if (!screen.on) {
    if (!screen.needsPermission) return null
    return isOfferDue(state, heard)
      ? { kind: 'offer', text: offerText(state, language) }
      : { kind: 'permission' }
  }
  // Once the user has allowed the window in front, an idle reader no longer raises this question
  // and goes on to the checks below.
  if (screen.idle && !screen.allowFront) return { kind: 'front' }
  // This does not look at `heard`, so the privacy hint can stay for the whole meeting, unlike the
  // purpose below.
  if (hintSeen < MOST_HINTS) {
    return { kind: 'privacy', text: TEXTS[language].privacy }
  }
  if (screen.idle || heard >= FIRST_LINES) return null
  return { kind: 'purpose', text: TEXTS[language].purpose }
}

/**
 * Makes the offer when a screen is known to be shared, or when that can't be seen and enough has
 * been said. The comparison with `false` is strict on purpose: while `sharing` is null,
 * `axAvailable` is undefined and must not count as "can't see". So 6 lines with `axAvailable`
 * false are enough, but 6 lines without any sharing state are not.
 */
function isOfferDue({ sharing, offerDismissed, isOfferHidden }: ScreenText, heard: number): boolean {
  if (isOfferHidden || offerDismissed >= MOST_DISMISSALS) return false
  return sharing?.on || (sharing?.axAvailable === false && heard >= LIKELY_LINES)
}

/**
 * If sharing is only assumed from the length of the transcript, the sentence about who shares is
 * left out and just the question remains.
 */
function offerText({ sharing }: ScreenText, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  return (sharing?.on ? texts.sharing(sharing.who) : '') + texts.readSlides
}
