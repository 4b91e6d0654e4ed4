// The texts of the list of permissions. Those under `short` take the place of the ones with the same names in the onboarding, which
// explains the permissions beside the list.

import { SNAP_KEYS } from '../../src/shared/global-keys.ts'
import type { Texts } from '../../src/shared/interface-language.ts'
import { shortcut } from '../ui/shortcut.ts'

/**
 * Worked out once, when the module loads, and inserted into `screenMore` and `slidesMore` of both
 * languages. The key named in those sentences therefore follows `SNAP_KEYS`, and a change of the
 * shortcut needs no edit of the texts. It has to stand above `TEXTS`, whose template strings read
 * it while the object is being built.
 */
const SNAP_SHORTCUT = shortcut(SNAP_KEYS)

/**
 * Both languages have the same keys, since callers pick the language first and then the name, as
 * in `TEXTS[language].listedAs(…)`. A new text has to be added under `en` and `zh` alike, and also
 * under `short` if the onboarding needs a briefer wording. `satisfies` checks the object against
 * `Texts` but keeps the inferred type, so a misspelt key or a wrong argument to `listedAs` is
 * still a type error where it is used. The keys of `buttons` are the English labels in both
 * languages; only their values are translated, so renaming a label means changing the key twice.
 */
export const TEXTS = {
  en: {
    mic: 'Hear your voice',
    micMore:
      'Microphone — dictation and your side of meetings; audio is streamed to a speech provider for transcription and comes back as text',
    micDenied: 'Denied earlier — flip it on under Privacy & Security → Microphone, then it turns green here.',
    calls: 'Hear the other side of calls',
    audioMore:
      'System Audio Recording — the sound of the call, transcribed in the cloud and returned as text. No video, nothing kept.',
    audioDenied:
      'Denied earlier — allow Ombrel under Privacy & Security → Screen & System Audio Recording → System Audio Recording Only.',
    screenMore: `Screen Recording — how Ombrel hears the other side of a call on this macOS, reads shared slides as text (Apple's on-device recognition, image discarded) and takes ${SNAP_SHORTCUT} snaps. No video is ever recorded.`,
    screenAsked:
      'In the Screen Recording list that just opened, turn on "Ombrel" — and Quit & Reopen if macOS asks. This row turns green by itself.',
    screenOpens:
      'Opens System Settings → Screen Recording. Turn on "Ombrel" there — this row updates by itself.',
    input: 'Hear the dictation hotkeys',
    inputMore: 'Input Monitoring — notice your Ctrl / fn taps in any app, so speak-to-type works everywhere',
    inputDenied: 'Denied earlier — flip Ombrel on under Privacy & Security → Input Monitoring.',
    speakers: "See who's speaking, paste where you're typing",
    speakersMore:
      'Accessibility — read the speaker names Zoom and Teams show, and drop dictated text where your cursor is',
    speakersAsked: 'Toggle Ombrel on under Accessibility in System Settings, then it turns green here.',
    slides: 'Read the shared screen',
    slidesMore: `Screen Recording — read shared slides with Apple's on-device text recognition (the image is discarded on this Mac; only the text joins the notes) and take ${SNAP_SHORTCUT} snaps. No video is ever recorded.`,
    slidesAsked: 'Turn on Ombrel in the list that opened.',
    browsers: 'Spot meetings in your browser',
    browsersMore:
      'Automation — ask the browser which tab is a call (Meet, Zoom web), so notes can offer to start',
    browsersAsked: 'No browser open to ask — start Chrome or Safari, then Allow.',
    browsersIdle: 'Asks the browsers you have open; nothing runs without one.',
    browsersDenied: 'Denied earlier — allow Ombrel under Privacy & Security → Automation.',
    short: {
      mic: 'Your voice',
      micMore: 'Microphone',
      micDenied: 'Turn on Ombrel under Microphone.',
      calls: 'The other side of the call',
      audioMore: 'System audio · no video',
      audioDenied: 'Turn on Ombrel under System Audio Recording.',
      screenMore: 'Screen Recording · image stays local',
      screenAsked: 'Turn on Ombrel in the list that opened.',
      screenOpens: '',
      speakers: "Who's speaking",
      speakersMore: 'Names from Zoom and Teams',
      speakersAsked: 'Turn on Ombrel in the list that opened.',
      slides: 'The shared screen',
      slidesMore: 'Screen Recording · image stays local',
    },
    slidesSkipped: 'Asks again when someone shares a screen.',
    later: 'Later',
    optional: 'optional',
    allowed: 'Allowed',
    // A function, because the name is known only at run time: the panel passes `perm.listedAs` and
    // shows the sentence only if that is not empty. With "Helper" it reads "In its questions and
    // lists, macOS shows Helper, not Ombrel itself." The user needs this to find the right entry,
    // as the other texts tell them to look for Ombrel.
    listedAs: (other: string) => `In its questions and lists, macOS shows ${other}, not Ombrel itself.`,
    asking: 'Asking…',
    buttons: { Allow: 'Allow', 'Open Settings': 'Open Settings' },
  },
  zh: {
    mic: '听到你的声音',
    micMore: '麦克风——用于听写和会议中你这一侧；声音以流的方式传给语音服务商转写，返回的是文字',
    micDenied: '之前被拒绝了——请在「隐私与安全性 → 麦克风」中打开，这里随后会变绿。',
    calls: '听到通话的另一侧',
    audioMore: '系统录音——通话的声音，在云端转写后以文字返回。没有视频，也不保留任何内容。',
    audioDenied: '之前被拒绝了——请在「隐私与安全性 → 屏幕与系统录音 → 仅系统录音」中允许 Ombrel。',
    screenMore: `屏幕录制——在这个 macOS 版本上，Ombrel 靠它听到通话的另一侧、把共享的幻灯片读成文字（Apple 本机识别，图像随即丢弃），以及用 ${SNAP_SHORTCUT} 截图。从不录制视频。`,
    screenAsked:
      '在刚打开的「屏幕录制」列表里打开「Ombrel」——如果 macOS 提示，请退出并重新打开。这一行会自动变绿。',
    screenOpens: '会打开「系统设置 → 屏幕录制」。在那里打开「Ombrel」——这一行会自动更新。',
    input: '听到听写快捷键',
    inputMore: '输入监控——在任何应用里察觉你轻按 Ctrl / fn，随处都能边说边输入',
    inputDenied: '之前被拒绝了——请在「隐私与安全性 → 输入监控」中打开 Ombrel。',
    speakers: '看到谁在说话，在光标处粘贴',
    speakersMore: '辅助功能——读取 Zoom 和 Teams 显示的说话人名字，并把听写的文字放到光标处',
    speakersAsked: '请在系统设置的「辅助功能」中打开 Ombrel，这里随后会变绿。',
    slides: '读取共享屏幕',
    slidesMore: `屏幕录制——用 Apple 本机文字识别读取共享的幻灯片（图像在这台 Mac 上丢弃，只有文字进入笔记），以及用 ${SNAP_SHORTCUT} 截图。从不录制视频。`,
    slidesAsked: '请在打开的列表里打开 Ombrel。',
    browsers: '发现浏览器里的会议',
    browsersMore: '自动化——询问浏览器哪个标签页是通话（Meet、Zoom 网页版），以便提议开始做笔记',
    browsersAsked: '没有打开的浏览器可以询问——请先启动 Chrome 或 Safari，再点「允许」。',
    browsersIdle: '只询问你已打开的浏览器；没有打开时不会运行任何东西。',
    browsersDenied: '之前被拒绝了——请在「隐私与安全性 → 自动化」中允许 Ombrel。',
    short: {
      mic: '你的声音',
      micMore: '麦克风',
      micDenied: '请在「麦克风」中打开 Ombrel。',
      calls: '通话的另一侧',
      audioMore: '系统声音 · 没有视频',
      audioDenied: '请在「系统录音」中打开 Ombrel。',
      screenMore: '屏幕录制 · 图像留在本机',
      screenAsked: '请在打开的列表里打开 Ombrel。',
      screenOpens: '',
      speakers: '谁在说话',
      speakersMore: 'Zoom 和 Teams 里的名字',
      speakersAsked: '请在打开的列表里打开 Ombrel。',
      slides: '共享的屏幕',
      slidesMore: '屏幕录制 · 图像留在本机',
    },
    slidesSkipped: '有人共享屏幕时会再问你。',
    later: '以后再说',
    optional: '可选',
    allowed: '已允许',
    // Takes the same argument as the English text and inserts it untranslated, because it has to
    // match what the user sees in the lists of macOS. The sentence puts the name in the middle,
    // which is why the whole sentence is a function here and not a fixed beginning to which the
    // caller adds the name.
    listedAs: (other: string) => `在 macOS 的询问和列表里，显示的是${other}，而不是 Ombrel。`,
    asking: '正在询问…',
    buttons: { Allow: '允许', 'Open Settings': '打开设置' },
  },
} satisfies Texts<unknown>
