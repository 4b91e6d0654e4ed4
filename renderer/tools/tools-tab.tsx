import { useEffect, useState } from 'react'
import { friendlyError } from '../app/error-text.ts'
import { type SettingsPlace, showSettings } from '../app/show-settings.ts'
import { useApp } from '../app/store.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { EmptyState } from '../ui/empty-state.tsx'
import { SearchField } from '../ui/fields/search-field.tsx'
import { LinkButton } from '../ui/link-button.tsx'
import { ListFailure } from '../ui/list-failure.tsx'
import { TOOLS, type ToolCategory, type ToolEntry } from './catalogue.ts'
import { connectGoogle, disconnectGoogle } from './google-tools.ts'
import { KeyDialog } from './key-dialog.tsx'
import { ToolCard } from './tool-card.tsx'
import { type Connections, isConnected, toolState, wayOf } from './tool-state.ts'
import { UsageStrip } from './usage-strip.tsx'
import { useConnections } from './use-connections.ts'

type Filter = 'all' | ToolCategory | 'connected'

const FILTERS: Record<Filter, string> = {
  all: 'All',
  productivity: 'Productivity',
  communication: 'Communication',
  dev: 'Dev Tools',
  ai: 'AI & Search',
  business: 'Business',
  connected: 'Connected',
}

/** These skills are a part of Ombrel and can't be switched off. */
const CORE_SKILLS = ['note-taker', 'wiki', 'markitdown']

export function ToolsTab() {
  const { known, load, setSkillEnabled } = useConnections()
  const [query, setQuery] = useState(() => wantedTool()?.name ?? '')
  const [filter, setFilter] = useState<Filter>('all')
  const [keyTool, setKeyTool] = useState<ToolEntry | null>(null)
  const [inBrowser, setInBrowser] = useState<string | null>(null)
  const found = findTools(query, filter, known)

  function connect(tool: ToolEntry) {
    const way = wayOf(tool)
    if (way === 'google') return void connectGoogle(tool)
    if (way === 'key') return setKeyTool(tool)
    setInBrowser(tool.id)
    ombrel.tools.connect(tool.vaultProvider!).catch((error) => {
      setInBrowser(null)
      showFailure(error, "Couldn't open your browser — try again.")
    })
  }

  function disconnect(tool: ToolEntry): Promise<string | null> {
    setInBrowser(null)
    return tool.service ? disconnectGoogle() : disconnectTool(tool)
  }

  const isKnown = known.providers !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tool is connected once, as soon as it is known to be unconnected
  useEffect(() => {
    const tool = wantedTool()
    if (!isKnown || !tool) return
    useApp.setState({ toolsConnect: null })
    if (!tool.service && toolState(tool, known) === 'unconnected') connect(tool)
  }, [isKnown])

  return (
    <>
      {known.usage && <UsageStrip usage={known.usage} />}
      <div className="sticky -top-1 z-1 -mx-1 mt-1 grid gap-2.5 bg-surface px-1 pt-2 pb-3">
        <SearchField label="Search tools" placeholder="Search tools…" value={query} onChange={setQuery} />
        <Filters filter={filter} known={known} onChange={setFilter} />
      </div>
      {known.hasFailed && !isKnown && (
        <ListFailure text="Couldn't check which tools are connected." retry="Try again" onRetry={load} />
      )}
      {found.length === 0 && (
        <EmptyState
          title={query.trim() ? `No tool here matches “${query.trim()}”.` : 'Nothing is connected yet.'}
          action={
            <Button
              onClick={() => {
                setQuery('')
                setFilter('all')
              }}
            >
              Show all tools
            </Button>
          }
        />
      )}
      {/* biome-ignore lint/a11y/noRedundantRoles: without bullets it is no list for Safari */}
      <ul role="list" className="grid gap-3 sm:grid-cols-2">
        {found.map((tool) => (
          <ToolCard
            key={tool.id}
            tool={tool}
            state={toolState(tool, known)}
            isInBrowser={inBrowser === tool.id}
            meter={tool.meter ? known.usage?.providers?.[tool.meter] : undefined}
            isSkillOn={canSwitch(tool, known.skills) ? !known.skillsOff.includes(tool.id) : undefined}
            onSwitch={(isOn) => void setSkillEnabled(tool.id, isOn)}
            onConnect={() => connect(tool)}
            onManage={tool.service && (() => manageIn('settings-google-workspace'))}
            onDisconnect={() => disconnect(tool)}
          />
        ))}
      </ul>
      <p className="mt-4 text-center text-sm text-muted">
        Missing a tool?{' '}
        <LinkButton onClick={() => manageIn('settings-servers')}>Add its MCP server</LinkButton> in Settings.
      </p>
      {keyTool && <KeyDialog tool={keyTool} onClose={() => setKeyTool(null)} />}
    </>
  )
}

interface FiltersProps {
  filter: Filter
  known: Connections
  onChange: (filter: Filter) => void
}

function Filters({ filter, known, onChange }: FiltersProps) {
  const connected = TOOLS.filter((tool) => isConnected(tool, known)).length
  return (
    <div className="flex flex-wrap gap-1">
      {Object.entries(FILTERS).map(([value, label]) => (
        <button
          key={value}
          type="button"
          aria-pressed={value === filter}
          onClick={() => onChange(value as Filter)}
          className={classes(
            'h-6 rounded-md px-2 text-sm transition-colors',
            value === filter ? 'bg-ink font-medium text-surface' : 'bg-ink/6 text-muted hover:text-ink',
          )}
        >
          {value === 'connected' && connected > 0 ? `${label} (${connected})` : label}
        </button>
      ))}
    </div>
  )
}

/** The tool that another screen has opened the dialog for, such as a button in the chat. */
function wantedTool(): ToolEntry | undefined {
  const { toolsConnect } = useApp.getState()
  return TOOLS.find(({ id }) => id === toolsConnect)
}

function findTools(query: string, filter: Filter, known: Connections): ToolEntry[] {
  const words = query.trim().toLowerCase()
  return TOOLS.filter(
    (tool) =>
      `${tool.name} ${tool.description}`.toLowerCase().includes(words) &&
      (filter === 'all' || (filter === 'connected' ? isConnected(tool, known) : tool.category === filter)),
  )
}

const canSwitch = ({ id, service }: ToolEntry, skills: string[]) =>
  !service && skills.includes(id) && !CORE_SKILLS.includes(id)

function manageIn(place: SettingsPlace) {
  useApp.getState().setToolsOpen(false)
  showSettings(place)
}

/** Returns what went wrong, or null when the tool is disconnected. */
async function disconnectTool({ name, vaultProvider }: ToolEntry): Promise<string | null> {
  const fallback = "Couldn't disconnect — try again."
  try {
    const answer = await ombrel.tools.disconnect(vaultProvider!)
    if (!answer.ok) return answer.error || fallback
  } catch (error) {
    return friendlyError(error, fallback)
  }
  showActionToast(`Disconnected ${name}.`)
  return null
}
