// A text about the user's data, which a page shows after the start: mostly that another account is open.

import { readSetting, tryChangeSettings } from '../foundation/settings.ts'

/** Kept here too, since the notice may be about a full disk. */
let latestNotice: string | null = null

export function setAccountSwitchNotice(notice: string | null): void {
  latestNotice = notice
  tryChangeSettings({ accountSwitchNotice: notice || undefined })
}

export function takeAccountSwitchNotice(): string | null {
  const notice = latestNotice ?? readSetting('accountSwitchNotice')
  if (notice) setAccountSwitchNotice(null)
  return notice || null
}
