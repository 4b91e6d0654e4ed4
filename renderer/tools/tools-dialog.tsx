import { useApp } from '../app/store.ts'
import { Dialog } from '../ui/overlays/dialog.tsx'
import { Segments } from '../ui/segments.tsx'
import { AgentsTab } from './agents/agents-tab.tsx'
import { ToolsTab } from './tools-tab.tsx'

const TABS = [
  { value: 'tools', label: 'Tools' },
  { value: 'agents', label: 'Agents' },
] as const

/** Connects the assistant to outside tools, and other AI applications to Ombrel. */
export function ToolsDialog() {
  const tab = useApp((app) => app.toolsTab)
  return (
    <Dialog
      open
      onClose={() => useApp.getState().setToolsOpen(false)}
      title="Tools & Agents"
      description={
        tab === 'tools' ? 'Everything your agent can reach.' : 'AI clients that can use Ombrel over MCP.'
      }
      width="lg"
      className="h-200"
    >
      <Segments
        label="Show"
        value={tab}
        options={TABS}
        onChange={(toolsTab) => useApp.setState({ toolsTab })}
      />
      {tab === 'tools' ? <ToolsTab /> : <AgentsTab />}
    </Dialog>
  )
}
