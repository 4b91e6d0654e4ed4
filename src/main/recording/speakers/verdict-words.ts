import { counted } from '../../../shared/counts.ts'
import type { Texts } from '../../../shared/interface-language.ts'

/** What the user is told when the names of speakers don't show, in each language of Ombrel. */
const en = {
  quoted: (title: string) => `"${title}"`,
  notAllowed:
    'Accessibility is not granted to Ombrel — enable it under System Settings → Privacy & Security → Accessibility.',
  noApp:
    'No meeting app is running right now (Zoom, Teams, Meet, Lark, Webex, 腾讯会议, Slack huddle) — start or join a call, then run this again.',
  staleGrant: (apps: string) =>
    `${apps} has a window on screen but shows Ombrel nothing over Accessibility. This usually means the Accessibility grant went stale after an update: in System Settings → Privacy & Security → Accessibility, switch Ombrel off and on again (or remove it and add it back), then quit and reopen Ombrel. If it persists, quit and reopen the meeting app.`,
  noWindow: (apps: string) =>
    `${apps} is running but has no window open on this screen right now — join the call (or bring its window to this Space), then run this again.`,
  minimized:
    'The meeting window is minimized — Ombrel can only read it while it is on screen. Bring it back and run this again.',
  collapsed: (apps: string) =>
    `${apps} is open but its window shows Ombrel almost nothing yet — that is what a floating mini-window (screen share), a window still loading, or the app not yet talking to Accessibility looks like. Ombrel has asked it to open up; bring the full meeting window to the front and run this again in a few seconds.`,
  speaking: (names: string) => `Working — currently speaking: ${names}.`,
  labelsChanged:
    'Speaking markers exist but none resolved to a name — the label format has shifted. Send speaker-dump.txt to support. Chat and captions are left out of it, but it can still include participant names, so glance through it first.',
  noMeeting: (apps: string, titles: string) =>
    `${apps} is open but no meeting window is showing (${titles || 'no titled windows'}) — join the call, then run this again.`,
  lastHeard: (names: string, minutesAgo: number) =>
    `Working — nobody is speaking at this moment; last heard ${names} ${minutesAgo} min ago.`,
  nobodySpeaks: (rows: number) =>
    `The meeting window is visible${rows > 0 ? ` with ${counted(rows, 'participant row')}` : ''}, and nobody is marked as speaking right now — the marker only appears while someone talks. Run this again while someone is speaking. If it still finds nothing then, the app may have changed its labels: send speaker-dump.txt to support. Chat and captions are left out of it, but it keeps the window's labels and can include participant names, so glance through it first.`,
}

const zh: typeof en = {
  quoted: (title) => `“${title}”`,
  notAllowed: 'Ombrel 没有「辅助功能」权限——请在「系统设置 → 隐私与安全性 → 辅助功能」中打开。',
  noApp:
    '现在没有会议应用在运行（Zoom、Teams、Meet、Lark、Webex、腾讯会议、Slack huddle）——请开始或加入通话，然后再检查一次。',
  staleGrant: (apps) =>
    `${apps} 有窗口在屏幕上，但 Ombrel 通过「辅助功能」什么也读不到。这通常是更新后权限失效了：请在「系统设置 → 隐私与安全性 → 辅助功能」中把 Ombrel 关闭再打开（或移除后重新添加），然后退出并重新打开 Ombrel。如果仍然如此，请退出并重新打开会议应用。`,
  noWindow: (apps) =>
    `${apps} 正在运行，但这个屏幕上没有它的窗口——请加入通话（或把窗口移到当前空间），然后再检查一次。`,
  minimized: '会议窗口已最小化——只有窗口在屏幕上时 Ombrel 才能读取。请恢复窗口，然后再检查一次。',
  collapsed: (apps) =>
    `${apps} 已打开，但 Ombrel 在它的窗口里几乎读不到内容——可能是共享屏幕时的悬浮小窗、窗口仍在加载，或应用还没有响应「辅助功能」。Ombrel 已请它提供内容；请把完整的会议窗口放到最前面，几秒后再检查一次。`,
  speaking: (names) => `工作正常——正在说话：${names}。`,
  labelsChanged:
    '找到了说话标记，但都对应不到名字——标签的格式变了。请把 speaker-dump.txt 发给我们。其中不含聊天和字幕，但可能有参会者的名字，发送前请先看一遍。',
  noMeeting: (apps, titles) =>
    `${apps} 已打开，但没有看到会议窗口（${titles || '没有带标题的窗口'}）——请加入通话，然后再检查一次。`,
  lastHeard: (names, minutesAgo) => `工作正常——此刻没有人说话；${minutesAgo} 分钟前说话的是 ${names}。`,
  nobodySpeaks: (rows) =>
    `看得到会议窗口${rows > 0 ? `和 ${rows} 行参会者` : ''}，现在没有人被标为正在说话——只有说话时才会出现标记。请在有人说话时再检查一次。如果仍然找不到，可能是应用改了标签：请把 speaker-dump.txt 发给我们。其中不含聊天和字幕，但保留了窗口里的标签，可能有参会者的名字，发送前请先看一遍。`,
}

export const VERDICTS: Texts<typeof en> = { en, zh }
