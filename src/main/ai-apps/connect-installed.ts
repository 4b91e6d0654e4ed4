// Connects the AI applications on this machine at the start, each only once in the life of Ombrel.

import { existsSync } from 'node:fs'
import type { WiredApp } from '../../shared/contract/ai-apps.ts'
import { textIn } from '../../shared/interface-language.ts'
import { postAssistantNotice } from '../chat/notices.ts'
import { getAutoWiredAgents, resolveUiLanguage } from '../foundation/settings.ts'
import { serviceBinaryPath } from '../service/supervision/service-binary.ts'
import { installAgentSkill } from './agent-skill.ts'
import { hasUsersOwn, listApps, mayChangeAppsUnasked } from './app-state.ts'
import { clearFormerSettings, connectApp, formerEntries } from './connect-app.ts'
import { findApp } from './known-apps.ts'

export async function connectInstalledApps(): Promise<void> {
  if (!mayChangeAppsUnasked()) return
  const apps = listApps()
  const added = connectNew(apps)
  const names = added.map(({ name }) => name)
  const withOmbrel = [...added, ...apps.filter(({ connected, stale }) => connected || stale)]
  await installAgentSkill(withOmbrel.map(({ id }) => id))
  if (names.length > 0) await postAssistantNotice(noticeText(names), { quotesOthers: false })
}

function connectNew(apps: WiredApp[]): WiredApp[] {
  const known = getAutoWiredAgents()
  const hasProgram = existsSync(serviceBinaryPath())
  return apps.filter(({ id, installed, connected, disconnected, stale }) => {
    const app = findApp(id)!
    const isMoved = formerEntries(app).length > 0
    if (!installed || connected || disconnected) {
      if (isMoved) clearFormerSettings(app)
      return false
    }
    const isDue = stale ? !hasUsersOwn(app) : isMoved || !known.includes(id)
    return isDue && hasProgram && connectApp(id).ok
  })
}

function noticeText(names: string[]): string {
  const language = resolveUiLanguage()
  const list = new Intl.ListFormat(language).format(names)
  return textIn(language, {
    en: `I've connected Ombrel to ${list}, so your meetings and notes can be used there. Quit ${names.length > 1 ? 'them' : 'it'} completely and open ${names.length > 1 ? 'them' : 'it'} again: Ombrel then shows up under the name “ombrel”. You can disconnect it in Tools & Agents.`,
    zh: `我已把 Ombrel 接入 ${list}，在那里也能用到你的会议和笔记。请完全退出后重新打开，Ombrel 会以「ombrel」的名字出现。你可以在「工具与 Agent」里断开。`,
  })
}
