// Whether Ombrel may see the windows of other applications. Users allow this in the system settings only.

import { desktop } from '../../../platform/desktop.ts'
import type { Texts } from '../../../shared/interface-language.ts'
import { resolveUiLanguage } from '../settings.ts'
import { listedAs } from './listed-as.ts'
import { hasAssistHelper, isScreenGranted, openPrivacyPane } from './permissions.ts'

const TEXTS = {
  en: {
    needs: (purpose: string) => `Ombrel needs Screen Recording permission ${purpose}`,
    how: (application: string, then: string) =>
      `Without it, macOS lets us capture only the wallpaper — no window content. Flip ${application} on under System Settings → Privacy & Security → Screen Recording, then ${then}.`,
    ombrel: '"Ombrel"',
    atOnce: (then: string) => `${then} — no restart needed`,
    restart: 'restart it',
    fromSources:
      ' Running from a terminal or IDE in development? macOS attributes the permission to THAT app (e.g. Terminal / Visual Studio Code) — enable the launcher app instead, then restart it.',
    buttons: ['Open System Settings', 'Cancel'],
  },
  zh: {
    needs: (purpose: string) => `${purpose}需要「屏幕录制」权限`,
    how: (application: string, then: string) =>
      `没有这个权限，macOS 只让 Ombrel 看到桌面背景，看不到窗口内容。请在「系统设置 → 隐私与安全性 → 屏幕录制」中打开${application}，然后${then}。`,
    ombrel: '「Ombrel」',
    atOnce: (then: string) => `${then}——不用重启`,
    restart: '重启它',
    fromSources:
      '如果是在终端或 IDE 里运行开发版，macOS 会把权限记在那个应用上（例如「终端」或 Visual Studio Code）——请改为允许那个应用，然后重启它。',
    buttons: ['打开系统设置', '取消'],
  },
}

/** Checks without asking the user. The permission of the assist helper is enough for the application too. */
export async function maySeeScreen(): Promise<boolean> {
  return process.platform !== 'darwin' || (await desktop.pictures.mayTake(false)) || isScreenGranted()
}

/**
 * Returns whether Ombrel may take pictures of the screen. If not, a dialog tells the user where to allow it. `purpose`
 * says what needs the permission, and `then` what to do afterwards.
 */
export async function ensureScreenPermission(purpose: Texts, then: Texts): Promise<boolean> {
  if (process.platform !== 'darwin') return true
  const language = resolveUiLanguage()
  const terminal = listedAs(language)
  // An installed assist helper takes the pictures with a permission of its own. In a terminal, it has only that of the terminal.
  const hasOwnHelper = !terminal && hasAssistHelper()
  const isGranted = hasOwnHelper ? await isScreenGranted() : await mayTakePictures()
  if (isGranted) return true

  const texts = TEXTS[language]
  const detail = terminal
    ? texts.how(terminal, texts.restart)
    : texts.how(texts.ombrel, texts.atOnce(then[language]))
  const answer = await desktop.dialogs.ask({
    kind: 'info',
    message: texts.needs(purpose[language]),
    detail: terminal || hasOwnHelper ? detail : detail + texts.fromSources,
    buttons: texts.buttons,
    defaultButton: 0,
    cancelButton: 1,
  })
  if (answer === 0) openPrivacyPane('ScreenCapture')
  return false
}

async function mayTakePictures(): Promise<boolean> {
  return (await desktop.pictures.mayTake(false)) || desktop.pictures.mayTake(true)
}
