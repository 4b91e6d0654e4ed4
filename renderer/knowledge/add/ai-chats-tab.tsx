/*
 * Lists chats with other assistants and lets the user import one at a time. Showing the tab starts
 * a search for local sessions, and the button above the list adds those of an export. Both put
 * their results into `useAddForm`, from which the rows are drawn, and a row hands its chat to
 * `importChat`.
 */
import { useEffect } from 'react'
import type { AiSessionRow } from '../../../src/shared/contract/ai.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { THIS_MAC } from '../../ui/machine.ts'
import { findChats, importChat, pickExport, useAddForm } from './add-form.ts'

const TEXTS = {
  en: {
    about: 'Local Claude Code sessions — pick one to distill. Nothing is imported automatically.',
    aboutExport:
      'In claude.ai, export your data (Settings → Privacy → Export data), then choose the conversations.json from the zip.',
    pickExport: 'Claude.ai export…',
    scanning: 'Scanning…',
    nothing: `No Claude Code sessions found on ${THIS_MAC.en}.`,
    // Names the chat for screen readers, since the visible word is the same on every row.
    importOne: (title: string) => `Import ${title}`,
    import: 'Import',
    importing: 'Importing…',
  },
  zh: {
    about: `${THIS_MAC.zh}上的 Claude Code 对话——选一个来提炼。不会自动导入任何内容。`,
    aboutExport:
      '在 claude.ai 导出你的数据（Settings → Privacy → Export data），然后选择 zip 里的 conversations.json。',
    pickExport: 'Claude.ai 导出文件…',
    scanning: '正在查找…',
    nothing: `${THIS_MAC.zh}上没有找到 Claude Code 对话。`,
    importOne: (title: string) => `导入 ${title}`,
    import: '导入',
    importing: '正在导入…',
  },
}

export function AiChatsTab() {
  // Null means that the search hasn't answered yet, and an empty list that it found nothing.
  const chats = useAddForm((form) => form.chats)
  const texts = TEXTS[useLanguage()]
  // Searches again each time the tab appears. `void` drops the promise, since React takes what an
  // effect returns for its cleanup function.
  useEffect(() => void findChats(), [])
  return (
    <>
      <div className="flex items-start justify-between gap-4">
        <p className="text-muted">{texts.about}</p>
        <Button size="sm" title={texts.aboutExport} onClick={() => void pickExport()}>
          {texts.pickExport}
        </Button>
      </div>
      {!chats && (
        <p role="status" className="py-8 text-center text-muted">
          {texts.scanning}
        </p>
      )}
      {chats?.length === 0 && <p className="py-8 text-center text-muted">{texts.nothing}</p>}
      <ul className="mt-3 grid grid-cols-1 gap-1">
        {chats?.map((chat) => (
          <Chat key={chat.id} chat={chat} />
        ))}
      </ul>
    </>
  )
}

function Chat({ chat }: { chat: AiSessionRow }) {
  // The id marks one row as busy, but while it is set the buttons of all rows are disabled.
  const importing = useAddForm((form) => form.importing)
  const language = useLanguage()
  const texts = TEXTS[language]
  // A size of 0 is shown as 1 KB. The preview is left out when it begins with the title, which it
  // would only repeat.
  const { id, title, project, mtime, sizeKb, preview } = chat
  return (
    <li className="flex items-center gap-3 py-1.5">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium text-ink">{title}</p>
        <p className="truncate text-sm text-muted">
          {project} · {shortDateIn(language, mtime)} · {Math.max(sizeKb, 1)} KB
          {!preview.startsWith(title) && ` — ${preview}`}
        </p>
      </div>
      <Button
        size="sm"
        aria-label={texts.importOne(title)}
        busy={importing === id}
        disabled={importing !== null}
        onClick={() => void importChat(chat)}
      >
        {importing === id ? texts.importing : texts.import}
      </Button>
    </li>
  )
}
