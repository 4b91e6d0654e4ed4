// What the user is told when a dictation ends without its text in place.

import { shortcutLabel } from '../../shared/shortcut-label.ts'

export const NEEDS_SERVICE = { en: 'Dictation needs the updated daemon', zh: '听写需要新版的后台服务' }
export const NO_ANSWER = {
  en: "Ombrel's service doesn't answer — try again in a moment",
  zh: 'Ombrel 的后台服务没有回应，过一会儿再试',
}
export const NOT_STARTED = { en: 'Dictation failed to start', zh: '听写没能开始' }
export const REFUSED = {
  en: "Dictation couldn't start — try again in a moment.",
  zh: '听写没能开始，过一会儿再试。',
}
export const BROKEN = { en: 'Dictation error', zh: '听写出错了' }
export const ALREADY_RUNNING = { en: 'Another dictation is already running', zh: '已经有一个听写在进行' }
export const ACCOUNT_CHANGES = {
  en: 'Changing accounts — try again in a moment',
  zh: '正在切换账号，过一会儿再试',
}
export const MEETING_ACTIVE = {
  en: 'Recording meeting notes — voice input paused',
  zh: '正在记录会议，语音输入已暂停',
}
export const TURNED_OFF = { en: 'Dictation turned off', zh: '听写已关闭' }
export const CLOSED = { en: 'Ombrel was closed before this was done', zh: '还没完成，Ombrel 就关闭了' }
export const CANCELLED = { en: 'Cancelled', zh: '已取消' }
export const NOTHING_HEARD = { en: "Didn't catch that", zh: '没听清' }
export const ASKED = { en: 'Asked Ombrel', zh: '已经去问 Ombrel' }
/** Stands in the history in place of an answer. */
export const ANSWER_IN_CHAT = { en: '→ Ombrel Chat', zh: '→ Ombrel 聊天' }
export const SIGNED_OUT = {
  en: 'Sign in first, then try again from the history',
  zh: '请先登录，再从历史记录里重试',
}
export const NOT_ANSWERED = { en: "Couldn't get an answer — try again", zh: '没得到回答，再试一次' }
export const NOT_TRANSLATED = { en: "Couldn't translate that — try again", zh: '没能翻译，再试一次' }

const PASTE_KEYS = shortcutLabel('CommandOrControl+V', process.platform === 'darwin')
export const COPIED = {
  en: `Copied to clipboard — press ${PASTE_KEYS} to insert`,
  zh: `已复制，按 ${PASTE_KEYS} 粘贴`,
}
export const PASTE_YOURSELF = {
  en: `Copied to clipboard — paste with ${PASTE_KEYS}`,
  zh: `已复制，用 ${PASTE_KEYS} 粘贴`,
}
export const NOT_COPIED = {
  en: "Couldn't copy it — it's in your dictation history",
  zh: '没复制上，内容在听写的历史记录里',
}

const PERMISSION = 'Grant Accessibility in System Settings → Privacy & Security, then try again'
const PERMISSION_ZH = '请在「系统设置 → 隐私与安全性」里允许「辅助功能」，再试一次'
export const PASTE_NEEDS_PERMISSION = {
  en: `${PASTE_YOURSELF.en}. ${PERMISSION}`,
  zh: `${PASTE_YOURSELF.zh}。${PERMISSION_ZH}`,
}
export const NEEDS_PERMISSION = {
  en: `Voice dictation is off — ${PERMISSION.toLowerCase()}`,
  zh: `语音听写没有打开。${PERMISSION_ZH}`,
}
