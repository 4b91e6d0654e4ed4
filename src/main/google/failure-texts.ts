// Why Google can't be connected, in words for the user.

import type { Texts } from '../../shared/interface-language.ts'

export const NO_TOOL: Texts = {
  en: "This build of Ombrel doesn't include the Google Workspace engine yet — update Ombrel and try again.",
  zh: '这个版本的 Ombrel 还没有带 Google Workspace 引擎——更新 Ombrel 后再试。',
}

export const API_OFF: Texts = {
  en: "That Google API isn't turned on in your project yet — the setup guide can open the right page.",
  zh: '你的项目里还没有启用这个 Google API——设置向导可以打开对应的页面。',
}

export const NOT_ALLOWED: Texts = {
  en: "Ombrel wasn't granted access to that service — reconnect Google Workspace and allow it.",
  zh: 'Ombrel 没有得到这个服务的权限——重新连接 Google Workspace 并允许它。',
}

export const NO_NETWORK: Texts = {
  en: "Can't reach Google right now. If you're behind a proxy, set it in Settings → Google Workspace and try again.",
  zh: '现在连不上 Google。如果你在用代理，请在设置 → Google Workspace 里填好再试。',
}

/** By the client with which the user signs in. */
export const NEVER_CAME_BACK: Record<'bundled' | 'own', Texts> = {
  bundled: {
    en: 'The Google page never came back to Ombrel. If it said "Access blocked", that is on our side (Ombrel\'s Google review) — tell us and we\'ll sort it; if it said "unverified", choose Advanced → continue. Otherwise just start again and finish the Google page within a few minutes.',
    zh: 'Google 的页面一直没有回到 Ombrel。如果上面写着「Access blocked」，是我们这边的问题（Ombrel 还在等 Google 审核）——告诉我们，我们来处理；如果写着「unverified」，选 Advanced → continue。不然就重新开始，在几分钟内完成 Google 的页面。',
  },
  own: {
    en: 'The Google page never came back to Ombrel. If it said "Access blocked" or "unverified", open the Audience page, set the app to Testing and add your own address under Test users, then sign in again. Otherwise just start again and finish the Google page within a few minutes.',
    zh: 'Google 的页面一直没有回到 Ombrel。如果上面写着「Access blocked」或「unverified」，打开 Audience 页面，把应用设为 Testing，在 Test users 里加上你自己的地址，再登录一次。不然就重新开始，在几分钟内完成 Google 的页面。',
  },
}

export const BLOCKED: Record<'bundled' | 'own', Texts> = {
  bundled: {
    en: "Google blocked the sign-in on Ombrel's side (our app review is still in progress) — tell us and we'll sort it out.",
    zh: 'Google 拦下了登录，原因在 Ombrel 这边（应用审核还没有结束）——告诉我们，我们来处理。',
  },
  own: {
    en: 'Google blocked the sign-in: the app is unverified. On the Audience page set the app to Testing and add your own address under Test users, then sign in again (a Testing app asks you to sign in again every 7 days).',
    zh: 'Google 拦下了登录：应用没有经过验证。在 Audience 页面把应用设为 Testing，在 Test users 里加上你自己的地址，再登录一次（Testing 状态的应用每 7 天要重新登录）。',
  },
}

/** Failures that end once the user has entered themselves among the people who may test their project. */
export const NEED_TESTERS: readonly Texts[] = [NEVER_CAME_BACK.own, BLOCKED.own]

export const CANCELLED: Texts = {
  en: 'Sign-in was cancelled on the Google page — nothing changed.',
  zh: '登录在 Google 的页面上被取消了——什么都没有变。',
}

export const EXPIRED: Texts = {
  en: 'Your Google sign-in has expired — reconnect Google Workspace. Your notes are untouched.',
  zh: 'Google 登录已过期——请重新连接 Google Workspace。你的笔记不受影响。',
}

export const UNFINISHED: Texts = {
  en: 'The Google sign-in did not finish — try connecting once more.',
  zh: 'Google 登录没有完成——请再连接一次。',
}

export const UNKNOWN: Texts = {
  en: "Couldn't finish connecting Google Workspace — try once more; if it keeps failing, send us the last few lines from Settings → Diagnostics.",
  zh: 'Google Workspace 没能连接好——请再试一次；如果一直不行，把设置 → 诊断里的最后几行发给我们。',
}

// The client that the user has created

export const CLIENT_MISSING: Texts = {
  en: 'The Google client JSON is missing or unreadable — download it again from your Cloud project (OAuth client → Desktop app) and import it.',
  zh: 'Google 客户端 JSON 不见了或读不出来——从你的 Cloud 项目重新下载（OAuth client → Desktop app）并导入。',
}

export const CLIENT_FIRST: Texts = {
  en: 'Import the client JSON from your Google Cloud project first.',
  zh: '请先导入你的 Google Cloud 项目的客户端 JSON。',
}

export const CLIENT_REJECTED: Texts = {
  en: 'Google rejected the client JSON. Re-download it from your Cloud project (OAuth client → Desktop app) and import it again.',
  zh: 'Google 不接受这个客户端 JSON。从你的 Cloud 项目重新下载（OAuth client → Desktop app），再导入一次。',
}

export const WRONG_TYPE: Texts = {
  en: 'That client is not a "Desktop app" type — create one of that type in Google Cloud and import its JSON.',
  zh: '这个客户端不是「Desktop app」类型——在 Google Cloud 里新建一个这种类型的，再导入它的 JSON。',
}

/** Failures that end once the user has imported another client. */
export const NEED_CLIENT: readonly Texts[] = [CLIENT_MISSING, CLIENT_REJECTED, WRONG_TYPE]

export const NO_JSON: Texts = {
  en: "That doesn't look like the JSON Google gave you — open the downloaded file and try again.",
  zh: '这不像是 Google 给你的 JSON——请用下载下来的那个文件再试。',
}

export const WEB_CLIENT: Texts = {
  en: 'This is a "Web application" client. Ombrel needs the "Desktop app" type — create one and download that JSON instead.',
  zh: '这是「Web application」客户端。Ombrel 需要「Desktop app」类型——新建一个，下载它的 JSON。',
}

export const NO_CLIENT: Texts = {
  en: 'This JSON has no Desktop-app client in it. In Google Cloud, create an OAuth client of type "Desktop app" and download its JSON.',
  zh: '这个 JSON 里没有 Desktop app 客户端。在 Google Cloud 里新建一个「Desktop app」类型的 OAuth client，下载它的 JSON。',
}

export const UNREADABLE: Texts = {
  en: "Couldn't read that file — try downloading the JSON again.",
  zh: '读不出这个文件——请重新下载 JSON。',
}
