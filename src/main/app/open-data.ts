import { openUserSpace } from '../account/account-space.ts'
import { setAccountSwitchNotice } from '../account/switch-notice.ts'
import { installFileLogging } from '../foundation/log/file-log.ts'
import { resolveUiLanguage, settingsAreWhole } from '../foundation/settings.ts'
import { gatherSharedSettings, handOverSharedData } from './hand-over-shared-data.ts'

/** Otherwise, the screen of a confidential meeting would be read although the user has switched that off. */
const SETTINGS_LOST = {
  en: "Ombrel couldn't read your settings, so the usual ones apply. Check them before your next meeting, above all “Read the shared screen” and “Send error reports”.",
  zh: '读不出你的设置，所以现在用的是默认设置。下次开会前请检查一下，特别是「会议中读取共享屏幕」和「发送错误报告」。',
}

let isOpen = false

/**
 * Opens the data of the account for this start. Before that, the single-instance lock must have been taken, since
 * another instance may still be working with the data. The first window must open only afterwards, since its page
 * immediately reads the texts that this account has typed there.
 */
export function openData(): void {
  if (isOpen) return
  isOpen = true
  installFileLogging()
  // The first change of the settings replaces a damaged file.
  const wereSettingsWhole = settingsAreWhole()
  gatherSharedSettings()
  openUserSpace()
  const areSettingsWhole = wereSettingsWhole && settingsAreWhole()
  handOverSharedData()
  if (!areSettingsWhole) setAccountSwitchNotice(SETTINGS_LOST[resolveUiLanguage()])
}
