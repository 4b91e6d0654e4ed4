/*
 * Shows the card with the user's tool servers and, below them, a button or the form for a new one.
 * The servers come from a shared store, which the rows change through their own actions, so the
 * card hands them no callbacks. Until the store has a list, a placeholder shows that it is loading
 * or offers another try.
 */
import { Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { SettingsCard } from '../../app/settings-card.tsx'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { ListPlaceholder } from '../../ui/list-placeholder.tsx'
import { followServers, loadServers, useServers } from './known-servers.ts'
import { isFormOpen, ServerForm } from './server-form.tsx'
import { ServerRow } from './server-row.tsx'

/**
 * The texts of a language are also spread into `ListPlaceholder`, so these keys become its props.
 */
const TEXTS = {
  en: {
    title: 'MCP servers',
    intro:
      'Connect any MCP server — Linear, Notion, HubSpot, an internal tool, a local command. Its tools become available to Ombrel in Chat (ask for them by name, or say what you want done). Add the address; if the server asks you to sign in, Ombrel opens your browser for it. If it gave you an API token instead, paste that.',
    none: 'No servers yet.',
    add: 'Add a server',
    loading: '…',
    failed: "Couldn't load your servers.",
    retry: 'Try again',
  },
  zh: {
    title: 'MCP 服务器',
    intro:
      '连接任意 MCP 服务器——Linear、Notion、HubSpot、内部工具或本地命令。它的工具就能在聊天里为 Ombrel 所用（直接点名，或说出你想做的事）。填入地址即可；如果服务器要求登录，Ombrel 会为你打开浏览器。如果你拿到的是 API 令牌，就粘贴令牌。',
    none: '还没有服务器。',
    add: '添加服务器',
    loading: '…',
    failed: '没能读取你的服务器。',
    retry: '重试',
  },
}

/** The user's own tool servers, which speak the Model Context Protocol. */
export function ServersCard() {
  const texts = TEXTS[useLanguage()]
  // Missing `items` means that no list has arrived, while an empty array means that the user has
  // no servers. Just the latter shows "No servers yet."
  const { items, hasFailed } = useServers()
  // Without an id this asks about the draft of a new server, so a half-filled form is open again
  // when the user returns.
  const [isAdding, setAdding] = useState(() => isFormOpen())
  // Runs once per mount. React takes what `followServers` returns as the cleanup.
  useEffect(followServers, [])
  return (
    <SettingsCard title={texts.title} intro={texts.intro} place="settings-servers">
      {items ? (
        items.map((server) => <ServerRow key={server.id} server={server} />)
      ) : (
        <ListPlaceholder {...texts} hasFailed={hasFailed} onRetry={loadServers} />
      )}
      {isAdding ? (
        <ServerForm onClose={() => setAdding(false)} />
      ) : (
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2 py-3">
          {items?.length === 0 && <p className="text-muted">{texts.none}</p>}
          <Button icon={<Plus size={14} />} onClick={() => setAdding(true)}>
            {texts.add}
          </Button>
        </div>
      )}
    </SettingsCard>
  )
}
