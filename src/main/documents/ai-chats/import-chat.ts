// Makes knowledge pages from conversations that the user had with other AI applications.

import { desktop } from '../../../platform/desktop.ts'
import type { AiSessionRow } from '../../../shared/contract/ai.ts'
import type { IngestResult } from '../../../shared/contract/wiki.ts'
import { textIn } from '../../../shared/interface-language.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { assistChat } from '../../gateway/models.ts'
import { appendTimelineEvent } from '../../knowledge/journal.ts'
import { captureWiki } from '../../knowledge/wikis.ts'
import { ingestDocument } from '../ingest.ts'
import { readAgentSession } from './claude-code-chats.ts'
import { CHAT_SERVICE, isExportId, listExport, readExportedChat } from './claude-export.ts'
import { dialogueOf } from './dialogue.ts'

/**
 * Lets the user choose the file of an export, and returns its conversations, the latest first. Empty if none was
 * chosen.
 */
export async function pickClaudeExport(): Promise<AiSessionRow[]> {
  const [path] = await desktop.dialogs.openFiles({
    title: textIn(resolveUiLanguage(), {
      en: `Choose conversations.json from your ${CHAT_SERVICE} data export`,
      zh: `选择 ${CHAT_SERVICE} 导出数据里的 conversations.json`,
    }),
    filters: [{ name: 'Claude export', extensions: ['json'] }],
  })
  return path ? listExport(path) : []
}

/** Makes a page from a conversation, which `id` identifies in one of the lists. */
export async function importAiSession(id: string): Promise<IngestResult> {
  const { dialogue, title, note } = isExportId(id) ? await exportedChat(id) : await agentSession(id)
  // `captureVia` recognises this note and records in the page where it comes from.
  const source = { kind: 'text', text: `${dialogue}\n\n---\n${note}`, title } as const
  const page = await ingestDocument({ source, wiki: captureWiki() }, { chat: assistChat })
  appendTimelineEvent('🤖', page.title)
  return page
}

async function exportedChat(id: string) {
  const { turns, name, uuid } = await readExportedChat(id)
  const note = `Imported from a ${CHAT_SERVICE} conversation ("${(name || uuid).replace(/\s+/g, ' ')}").`
  return { dialogue: dialogueOf(turns, 'chat'), title: name, note }
}

async function agentSession(id: string) {
  const { turns, name, summary } = await readAgentSession(id)
  const note = `Imported from a Claude Code session (${name}).`
  return { dialogue: dialogueOf(turns, 'session'), title: summary, note }
}
