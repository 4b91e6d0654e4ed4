// What the chat says about the set-up of Google Workspace, besides the words of the assistant.

import { GOOGLE_SERVICES, type GoogleService } from '../../../shared/google-services.ts'
import { BETWEEN_NAMES, type InterfaceLanguage, type Texts } from '../../../shared/interface-language.ts'

/**
 * Joins the display labels in the order given, with the separator of the language. An empty list
 * gives an empty string, which would leave a hole in the sentence around it, so callers have to
 * deal with that case themselves.
 */
function names(services: readonly GoogleService[], language: InterfaceLanguage): string {
  return services.map((service) => GOOGLE_SERVICES[service]).join(BETWEEN_NAMES[language])
}

/** The user's message when there is nothing to set up. */
export const SHOW_STATUS: Texts = {
  en: 'Show me the Google Workspace connection status',
  zh: '看看 Google Workspace 的连接状态',
}

/** The user's message when the set-up ends with Gmail, as the button says that ends it. */
export const SHOW_DAY_AND_MAIL: Texts = {
  en: "Google is connected — show me today's calendar and mail",
  zh: 'Google 连好了，看看今天的日程和邮件',
}

/**
 * Goes out as the fixed reply to "/setup stop", so the assistant doesn't answer. The steps done so
 * far are stored apart from the file that marks the set-up as going on, which is why it can be
 * picked up again.
 */
export const STOPPED: Texts = {
  en: 'Okay, stopping here. Nothing was changed — whatever is connected stays connected; Settings → Google Workspace picks the setup up again.',
  zh: '好，先停在这里。什么都没动——已经连上的保持连上，之后到设置 → Google Workspace 继续。',
}

/**
 * Told when the set-up begins and adoptStockConfig() has taken something over. Another notice can
 * follow it in the same list.
 */
export const ADOPTED: Texts = {
  en: 'Using the gws sign-in already on this Mac.',
  zh: '已沿用这台 Mac 上现有的 gws 登录。',
}

/**
 * The second sentence of three texts below. They read it while the module loads, so it has to stay
 * above them.
 */
const KEEPS_WORKING: Texts = {
  en: "Calendar, Drive, Docs and Sheets keep working through Ombrel's sign-in until you finish.",
  zh: '在你完成之前，日历、Drive、文档、表格继续走 Ombrel 的登录。',
}

/**
 * For a user whose former sign-in still works and who has chosen their own project, but hasn't
 * marked the project step. Once that step is marked, GOES_ON is told instead.
 */
export const NEEDS_OWN_PROJECT: Texts = {
  en: `Gmail needs your own Google project — the panel starts at step 1. ${KEEPS_WORKING.en}`,
  zh: `Gmail 需要你自己的 Google 项目——面板从第 1 步开始。${KEEPS_WORKING.zh}`,
}

/** The user comes back to the steps for a Google project of their own. */
export const GOES_ON: Texts = {
  en: `The panel goes on where you left off. ${KEEPS_WORKING.en}`,
  zh: `面板从你上次停下的地方继续。${KEEPS_WORKING.zh}`,
}

/**
 * Told on the switch while the own client isn't ready and the former sign-in still works. Without
 * such a sign-in it is USES_OWN, which promises nothing about services that keep working.
 */
export const USES_OWN_BESIDE: Texts = {
  en: `Switched to your own Google project — the panel starts at step 1. ${KEEPS_WORKING.en}`,
  zh: `改用你自己的 Google 项目——面板从第 1 步开始。${KEEPS_WORKING.zh}`,
}

export const USES_OWN: Texts = {
  en: 'Switched to your own Google project — the panel starts at step 1.',
  zh: '改用你自己的 Google 项目——面板从第 1 步开始。',
}

/**
 * Takes precedence over the two texts above: it is told when the own client is already in place
 * after the switch.
 */
export const USES_OWN_AGAIN: Texts = {
  en: 'Switched back to your own Google project — the panel goes on where you left it.',
  zh: '改回你自己的 Google 项目——面板从上次停下的地方继续。',
}

export const USES_BUNDLED: Texts = {
  en: 'Back to the simple sign-in (no Gmail).',
  zh: '改回简单登录（不含 Gmail）。',
}

/**
 * The switch alone doesn't replace the working sign-in, so this text asks for a new one. It is
 * told both by the button and when the set-up begins in that state.
 */
export const USES_BUNDLED_UNSIGNED: Texts = {
  en: 'Switched to the simple sign-in (no Gmail) — sign in once more to use it. Until then, the sign-in of your own Google project keeps working.',
  zh: '改用简单登录（不含 Gmail）——需要再登录一次。在那之前，你自己的 Google 项目的登录照常可用。',
}

/**
 * Told when useBundledClient() returns false. The button's action is then refused as well.
 */
export const NO_BUNDLED: Texts = {
  en: "This build doesn't carry Ombrel's sign-in client.",
  zh: '这个版本没有带 Ombrel 的登录客户端。',
}

export function alreadyConnected(
  services: readonly GoogleService[],
  language: InterfaceLanguage,
  email = '',
): string {
  const labels = names(services, language)
  return language === 'zh'
    ? `✅ Google Workspace 已经连接好了${email && `（${email}）`}，${labels} 都正常，不需要再设置。`
    : `✅ Google Workspace is already connected${email && ` (${email})`} — ${labels} all working; nothing to set up.`
}

/**
 * Expects at least one failing service. It is used when commonReason() has found no reason that
 * lies outside the services.
 */
export function notWorkingYet(failing: readonly GoogleService[], language: InterfaceLanguage): string {
  const labels = names(failing, language)
  return language === 'zh'
    ? `已登录，但 ${labels} 还没通——面板直接从检查那一步开始。`
    : `Signed in, but ${labels} not working yet — the panel opens at the Check step.`
}

export const SIGN_IN_EXPIRED: Texts = {
  en: 'Google no longer accepts your sign-in — sign in again in the panel.',
  zh: 'Google 不再接受这次登录——请在面板里重新登录。',
}

/**
 * An empty list means success and needs its own sentence, since there is no label to name. With
 * docs alone, the English text is "Checked: Google Docs not working yet."
 */
export function checked(failing: readonly GoogleService[], language: InterfaceLanguage): string {
  const labels = names(failing, language)
  if (failing.length === 0) return language === 'zh' ? '✅ 所选的服务都通了。' : '✅ Every service answered.'
  return language === 'zh' ? `检查完毕：${labels} 还没通。` : `Checked: ${labels} not working yet.`
}

export const NOT_WATCHING: Texts = {
  en: "Couldn't watch the Downloads folder — choose the JSON in the panel once it is downloaded.",
  zh: '没法监听「下载」文件夹，JSON 下载好以后请在面板里选择它。',
}

/**
 * Told when the tool has already returned the address of the page. If the sign-in has started
 * without one, PAGE_COMES is told.
 */
export const PAGE_OPENED: Texts = {
  en: 'Opened the Google sign-in page in the browser.',
  zh: '浏览器已打开 Google 授权页。',
}

/** The tool takes long, for example behind a slow proxy. */
export const PAGE_COMES: Texts = {
  en: "The Google sign-in page isn't there yet — it opens in the browser as soon as Google answers.",
  zh: 'Google 授权页还没有出来——Google 一有回应，就会在浏览器里打开。',
}

export const PAGE_REOPENED: Texts = {
  en: 'Re-opened the Google sign-in page.',
  zh: '重新打开了 Google 授权页。',
}

/**
 * Told when there was a sign-in to cancel; otherwise the button stays silent.
 */
export const SIGN_IN_CANCELLED: Texts = {
  en: 'Sign-in cancelled — start again whenever you like.',
  zh: '已取消这次登录，可以重新开始。',
}

/**
 * The label of the button below a failed sign-in. The action's name stands before it in square
 * brackets and isn't translated.
 */
export const RECONNECT: Texts = { en: 'Reconnect Google', zh: '重新连接 Google' }

/**
 * For a sign-in that never began. One that began and failed at once is reported with notCompleted
 * instead, so that the user reads about it once.
 */
export const notStarted = (error: string): Texts => ({
  en: `Sign-in didn't start: ${error}`,
  zh: `登录没能开始：${error}`,
})

export const notCompleted = (error: string): Texts => ({
  en: `Google sign-in didn't complete: ${error}`,
  zh: `Google 登录没有完成：${error}`,
})

export const signedIn = (email = ''): Texts => ({
  en: email ? `✅ Signed in to Google as ${email}.` : '✅ Signed in to Google.',
  zh: email ? `✅ Google 已登录：${email}。` : '✅ Google 已登录。',
})

export const gotClient = (clientId: string): Texts => ({
  en: `✅ Got the client JSON (${clientId}) — in place. Next: sign in with Google.`,
  zh: `✅ 收到客户端 JSON（${clientId}），已放好。下一步：用 Google 登录。`,
})

export const wrongFile = (error: string): Texts => ({
  en: `The file in Downloads isn't the right one yet: ${error}`,
  zh: `下载里的文件还不对：${error}`,
})
