/*
 * Shows a dialog with two tabs, one for tools and one for agents, and mounts only the chosen one,
 * so local state such as a search is lost on switching. Both the chosen tab and the closing go
 * through the app store.
 */
import { useApp } from '../app/store.ts'
import { Choice } from '../ui/fields/choice.tsx'
import { useLanguage } from '../ui/language.ts'
import { Dialog } from '../ui/overlays/dialog.tsx'
import { AgentsTab } from './ai-apps/agents-tab.tsx'
import { ToolsTab } from './tools-tab.tsx'

const TEXTS = {
  en: {
    title: 'Tools & Agents',
    tools: 'Tools',
    agents: 'Agents',
    aboutTools: 'Everything your agent can reach.',
    aboutAgents: 'AI clients that can use Ombrel over MCP.',
    show: 'Show',
  },
  zh: {
    title: '工具与 Agent',
    tools: '工具',
    agents: 'Agent',
    aboutTools: 'Ombrel 能用的一切工具。',
    aboutAgents: '可以通过 MCP 使用 Ombrel 的 AI 应用。',
    show: '显示',
  },
}

/** Connects the assistant to outside tools, and other AI applications to Ombrel. */
export function ToolsDialog() {
  // Kept in the store rather than in local state, so code outside the dialog can choose the tab.
  // The selector limits renders to changes of this one value.
  const tab = useApp((app) => app.toolsTab)
  const texts = TEXTS[useLanguage()]
  return (
    <Dialog
      open
      onClose={() => useApp.getState().setToolsOpen(false)}
      title={texts.title}
      description={tab === 'tools' ? texts.aboutTools : texts.aboutAgents}
      width="lg"
      className="h-200"
    >
      <Choice
        label={texts.show}
        value={tab}
        options={[
          { value: 'tools', label: texts.tools },
          { value: 'agents', label: texts.agents },
        ]}
        onChange={(toolsTab) => useApp.setState({ toolsTab })}
      />
      {tab === 'tools' ? <ToolsTab /> : <AgentsTab />}
    </Dialog>
  )
}
