/*
 * Turns the window counts of a speaker check into one line of text, with a part for each
 * application and the remarkable counts in brackets.
 */
import type { SpeakerDiagnosis } from '../../../src/shared/contract/speakers.ts'
import { counted } from '../../../src/shared/counts.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { appDisplayName } from '../../../src/shared/meetings/call-apps.ts'

const TEXTS = {
  en: {
    none: 'no meeting app running',
    seen: (windows: number, nodes: number) => `${counted(windows, 'window')}, ${nodes} nodes`,
    minimized: 'minimized',
    collapsed: 'not exposing content',
    onScreen: 'on screen',
  },
  zh: {
    none: '没有会议应用在运行',
    seen: (windows: number, nodes: number) => `${windows} 个窗口，${nodes} 个元素`,
    minimized: '个已最小化',
    collapsed: '个没有提供内容',
    onScreen: '个在屏幕上',
  },
}

/** Sums up what the check of the speaker detection has found in the windows of each meeting application. Helps our support. */
export function seenWindows(windows: SpeakerDiagnosis['windows'], language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  const apps = Object.entries(windows).map(([id, app]) => {
    // Zero minimized or collapsed windows are not worth a mention and drop out as falsy. For
    // onScreen, 0 does count and only undefined is left out: minimized 1, collapsed 0 and onScreen
    // 0 give "1 minimized, 0 on screen".
    const more = [
      app.minimized && `${app.minimized} ${texts.minimized}`,
      app.collapsed && `${app.collapsed} ${texts.collapsed}`,
      app.onScreen !== undefined && `${app.onScreen} ${texts.onScreen}`,
    ].filter(Boolean)
    const seen = `${appDisplayName(id)}: ${texts.seen(app.windows, app.nodes)}`
    return more.length > 0 ? `${seen} (${more.join(', ')})` : seen
  })
  // Without any application the joined text is empty, and the fallback takes its place.
  return apps.join(' · ') || texts.none
}
