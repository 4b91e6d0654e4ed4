// Connects the AI applications on this machine at the start, each only once in the life of Ombrel.

import { existsSync } from 'node:fs'
import type { WiredApp } from '../../shared/contract/agents.ts'
import { textIn } from '../../shared/interface-language.ts'
import { postAssistantNotice } from '../chat/notices.ts'
import { readSetting, resolveUiLanguage } from '../foundation/settings.ts'
import { serviceBinaryPath } from '../service/supervision/service-binary.ts'
import { installAgentSkill } from './agent-skill.ts'
import { hasUsersOwn, listApps, mayChangeAppsUnasked } from './app-state.ts'
import { clearFormerSettings, connectApp, formerEntries } from './connect-app.ts'
import { findApp } from './known-apps.ts'

/**
 * Stops without any change if mayChangeAppsUnasked says no. The skill is installed before the
 * notice goes out, so a failure there also means no notice.
 */
export async function connectInstalledApps(): Promise<void> {
  if (!mayChangeAppsUnasked()) return
  const apps = await listApps()
  const added = await connectNew(apps)
  const names = added.map(({ name }) => name)
  // The list was read before connecting, so new connections come from "added". A stale app that
  // was just corrected is in both parts.
  const withOmbrel = [...added, ...apps.filter(({ connected, stale }) => connected || stale)]
  await installAgentSkill(withOmbrel.map(({ id }) => id))
  if (names.length > 0) await postAssistantNotice(noticeText(names), { quotesOthers: false })
}

async function connectNew(apps: WiredApp[]): Promise<WiredApp[]> {
  const known = readSetting('autoWiredAgents')
  // Without the program, nothing gets connected, but the loop still clears former entries.
  const hasProgram = existsSync(serviceBinaryPath())
  const added: WiredApp[] = []
  for (const found of apps) {
    const { id, installed, connected, stale } = found
    const app = findApp(id)!
    const isMoved = (await formerEntries(app)).length > 0
    // A stale entry is due unless hasUsersOwn objects, even if its id is already known. Without
    // one, a known id is due only if formerEntries finds something: known "zed" with one former
    // entry is due, with none it isn't.
    const isDue = stale ? !(await hasUsersOwn(app)) : isMoved || !known.includes(id)
    // The user may have disconnected it only just now.
    if (!installed || connected || readSetting('disconnectedAgents').includes(id)) {
      // Nothing will be connected here, so the entries in former settings go without a
      // replacement.
      if (isMoved) await clearFormerSettings(app)
    } else if (isDue && hasProgram && (await connectApp(id)).ok) added.push(found)
  }
  return added
}

function noticeText(names: string[]): string {
  const language = resolveUiLanguage()
  // Joins the names by the rules of the language: in English, two become "Cursor and Zed".
  const list = new Intl.ListFormat(language).format(names)
  return textIn(language, {
    en: `🔌 I plugged my tools into ${list} (MCP). Fully restart ${names.length > 1 ? 'those apps' : 'it'} and you'll find "ombrel" inside — you can disconnect anytime in Tools & Agents.`,
    zh: `🔌 我把我的工具接入了 ${list}（MCP）。完全退出再重新打开，就能在里面找到「ombrel」——随时可以在「工具与 Agent」里断开。`,
  })
}
