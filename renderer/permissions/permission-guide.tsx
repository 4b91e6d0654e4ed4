// The right half of the onboarding. Shows a drawing of the dialog that macOS will open next, so that the user recognises it, or of
// the list in the macOS settings where the permission has to be turned on.

import type { ReactNode } from 'react'
import { RECORD_KEYS } from '../../src/shared/global-keys.ts'
import { useLanguage } from '../ui/language.ts'
import { shortcut } from '../ui/shortcut.ts'
import { LiveWindowMock } from './live-window-mock.tsx'
import { MacDialog, MacList } from './mac-mocks.tsx'
import { nameAsListed } from './permission-rows.ts'
import { isRefused, type PermissionSummary } from './permission-summary.ts'

/**
 * Worked out once when the module loads, because the texts of both languages have it built into
 * their strings.
 */
const RECORD_SHORTCUT = shortcut(RECORD_KEYS)

// What macOS itself says is worded here as macOS words it in that language.
const TEXTS = {
  en: {
    caption: "What you'll see",
    next: {
      caption: 'What happens next',
      title: 'Nothing, until a call starts.',
      line: `Then a small card offers to take notes. ${RECORD_SHORTCUT} records anything else.`,
    },
    mic: {
      title: 'Click OK.',
      line: 'Only while you record.',
      list: 'Microphone',
      dialog: {
        title: '"Ombrel" Would Like to Access the Microphone',
        body: 'Ombrel transcribes your side of meetings and your dictation.',
        primary: 'OK',
      },
    },
    audio: {
      title: 'Click Allow.',
      line: 'The sound of the call. No video.',
      list: 'System Audio Recording Only',
      dialog: {
        title: '"Ombrel" Would Like Access to Record Your System Audio',
        body: 'Ombrel transcribes the other side of your calls. Audio only — no video.',
        primary: 'Allow',
      },
    },
    screen: {
      list: 'Screen Recording',
      listWithAudio: 'Screen & System Audio Recording',
      line: "Read on this Mac by Apple's own text recognition.",
      lineWithAudio: "Slides are read on this Mac by Apple's own text recognition.",
      noUpload: 'No image is uploaded.',
    },
    accessibility: { line: 'Only for speaker names and dictation.', list: 'Accessibility' },
    turnOn: 'Turn on "Ombrel".',
    reopen: 'Quit & Reopen if macOS asks',
  },
  zh: {
    caption: '你会看到',
    next: {
      caption: '接下来',
      title: '通话开始前，什么都不会发生。',
      line: `到时会有小卡片问你要不要做笔记。其他内容按 ${RECORD_SHORTCUT} 录音。`,
    },
    mic: {
      title: '点「好」。',
      line: '只在录音时使用。',
      list: '麦克风',
      dialog: {
        title: '“Ombrel”想访问麦克风',
        body: 'Ombrel 会转写你在会议中说的话和你的听写。',
        primary: '好',
      },
    },
    audio: {
      title: '点「允许」。',
      line: '只有通话的声音，没有视频。',
      list: '仅系统录音',
      dialog: {
        title: '“Ombrel”想录制系统音频',
        body: 'Ombrel 会转写通话中对方说的话。只有声音，没有视频。',
        primary: '允许',
      },
    },
    screen: {
      list: '屏幕录制',
      listWithAudio: '屏幕与系统录音',
      line: '由 Apple 的文字识别在这台 Mac 上读取。',
      lineWithAudio: '幻灯片由 Apple 的文字识别在这台 Mac 上读取。',
      noUpload: '不会上传任何图像。',
    },
    accessibility: { line: '只用于说话人的名字和听写。', list: '辅助功能' },
    turnOn: '打开「Ombrel」。',
    reopen: '如果 macOS 提示，请退出并重新打开',
  },
}

/**
 * The active step decides the picture: a dialog if macOS will ask, a settings list if the user has
 * to turn something on, or the live window when nothing is left to give. Until there is a summary,
 * only the caption is shown.
 */
export function PermissionGuide({ summary }: { summary: PermissionSummary | null }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  if (!summary) return <Caption>{texts.caption}</Caption>
  const { activeStep, perm, hasAudioPermission } = summary
  // Swaps Ombrel's name for the one macOS lists, quotes included. If `listedAs` is “Terminal” in
  // curly quotes, then 'Turn on "Ombrel".' becomes 'Turn on “Terminal”.'
  const named = (text: string) => nameAsListed(text, perm, language)
  const turnOn = named(texts.turnOn)
  // The drawn list shows bare names, so the quotes that `listedAs` may carry are removed:
  // “Terminal” becomes Terminal. `MacList` finds the row to highlight by comparing this exact
  // string, so the same value has to go into both `rows` and `wanted`.
  const wanted = (perm.listedAs ?? 'Ombrel').replace(/[“”「」]/g, '')
  switch (activeStep) {
    // `texts.next` brings its own caption, which replaces the usual one in `Shell`.
    case null:
      return (
        <Shell {...texts.next}>
          <LiveWindowMock />
        </Shell>
      )
    case 'mic':
    // Both steps share this code because their names are also keys of the texts, with the same
    // fields under each. After a refusal the settings list replaces the dialog. When `listedAs` is
    // set, the dialog is drawn without Ombrel's logo, as it then names another application.
    case 'audio': {
      const { title, line, list, dialog } = texts[activeStep]
      return isRefused(perm, activeStep) ? (
        <SettingsList title={turnOn} wanted={wanted} name={list} line={line} />
      ) : (
        <Shell title={title} line={line}>
          <MacDialog
            {...dialog}
            title={named(dialog.title)}
            isOwn={!perm.listedAs}
            badge={activeStep === 'audio'}
          />
        </Shell>
      )
    }
    // This step goes straight to the settings list, with no drawing of a dialog. Where system
    // audio has its own permission, the list has the longer name and the screen serves only for
    // slides, so the line mentions them.
    case 'screen': {
      const { list, listWithAudio, line, lineWithAudio, noUpload } = texts.screen
      return (
        <SettingsList
          title={turnOn}
          wanted={wanted}
          name={hasAudioPermission ? listWithAudio : list}
          line={
            <>
              {hasAudioPermission ? lineWithAudio : line}
              <br />
              {noUpload}
            </>
          }
        />
      )
    }
    // The step is called "ax", but its texts are under `accessibility`. It uses `Shell` directly
    // rather than `SettingsList`, so the remark about quitting and reopening isn't shown here.
    case 'ax':
      return (
        <Shell title={turnOn} line={texts.accessibility.line}>
          <MacList
            title={texts.accessibility.list}
            rows={['Raycast', wanted, 'Zoom', '1Password']}
            on={['Raycast', 'Zoom']}
            wanted={wanted}
          />
        </Shell>
      )
  }
}

interface SettingsListProps {
  title: string
  /**
   * The bare name, without quotes, as it appears in the row to turn on.
   */
  wanted: string
  name: string
  line: ReactNode
}

/** The list in the macOS settings with the applications that may record. */
function SettingsList({ title, wanted, name, line }: SettingsListProps) {
  // Only Zoom is listed as already on. `MacList` animates the switch of the wanted row by itself,
  // so that name doesn't belong in `on`.
  return (
    <Shell title={title} line={line} note={TEXTS[useLanguage()].reopen}>
      <MacList title={name} rows={['Zoom', wanted, 'Google Chrome', 'Loom']} on={['Zoom']} wanted={wanted} />
    </Shell>
  )
}

interface ShellProps {
  /**
   * Left out for the steps that ask for something, which then get the general caption.
   */
  caption?: string
  title: string
  /**
   * A node rather than a string, because the screen step puts a line break between two sentences.
   */
  line: ReactNode
  /** A small remark at the bottom of the drawing. */
  note?: string
  /**
   * Drawn inside the box that screen readers skip, as is `note`. Whatever the user must know to go
   * on belongs in `title` or `line`.
   */
  children: ReactNode
}

function Shell({ caption, title, line, note, children }: ShellProps) {
  const texts = TEXTS[useLanguage()]
  return (
    <div className="flex h-full flex-col">
      <Caption>{caption ?? texts.caption}</Caption>
      <h2 className="mt-6 text-xl font-semibold text-ink">{title}</h2>
      <p className="mt-1.5 text-muted">{line}</p>
      {/* A screen reader skips the drawing, since the buttons in it are not real. */}
      <div
        aria-hidden
        className="relative mt-6 grid min-h-50 flex-1 place-items-center rounded-lg border border-line bg-canvas px-4 py-12"
      >
        {children}
        {note && (
          <span className="absolute bottom-3.5 rounded-full bg-card px-3 py-1 text-sm text-muted shadow-card">
            {note}
          </span>
        )}
      </div>
    </div>
  )
}

function Caption({ children }: { children: string }) {
  return <p className="flex h-8 items-center text-sm text-muted">{children}</p>
}
