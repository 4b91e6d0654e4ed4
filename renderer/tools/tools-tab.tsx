/*
 * Lists the tools that match a search and a filter, and starts connecting or disconnecting them.
 * `useConnections` supplies what is known; each render derives the cards, their states and their
 * switches from it, so none of that is stored twice. Connecting takes one of three paths: the
 * Google sign-in, a key dialog, or a browser sign-in whose waiting mark is kept here. If another
 * screen asked for a tool, its name fills the search and, once the connections are known,
 * connecting may start by itself.
 */
import { type ReactNode, useEffect, useState } from 'react'
import type { Texts } from '../../src/shared/interface-language.ts'
import { newestOnly } from '../app/late-answers.ts'
import { type SettingsPlace, showSettings } from '../app/show-settings.ts'
import { useApp } from '../app/store.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { EmptyState } from '../ui/empty-state.tsx'
import { Choice } from '../ui/fields/choice.tsx'
import { SearchField } from '../ui/fields/search-field.tsx'
import { languageNow, useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { ListFailure } from '../ui/list-failure.tsx'
import { loadSitePictures, TOOLS, type ToolCategory, type ToolEntry } from './catalogue.ts'
import { connectGoogle, disconnectGoogle } from './google-tools.ts'
import { KeyDialog } from './key-dialog.tsx'
import { refusalOf } from './refusal.ts'
import { ToolCard } from './tool-card.tsx'
import { type Connections, isConnected, isInstalled, toolState, wayOf } from './tool-state.ts'
import { UsageStrip } from './usage-strip.tsx'
import { type KnownTools, useConnections } from './use-connections.ts'

/**
 * Mixes two kinds of filter: the categories compare with the tool's own `category`, while
 * 'connected' depends on the current connections.
 */
type Filter = 'all' | ToolCategory | 'connected'

/**
 * `Filters` builds its options with `Object.entries`, so the order of the keys here is the order
 * of the chips.
 */
const FILTERS: Texts<Record<Filter, string>> = {
  en: {
    all: 'All',
    productivity: 'Productivity',
    communication: 'Communication',
    dev: 'Dev Tools',
    ai: 'AI & Search',
    business: 'Business',
    connected: 'Connected',
  },
  zh: {
    all: '全部',
    productivity: '效率',
    communication: '沟通',
    dev: '开发工具',
    ai: 'AI 与搜索',
    business: '商务',
    connected: '已连接',
  },
}

const TEXTS = {
  en: {
    search: 'Search tools',
    kind: 'Kind of tool',
    counted: (filter: string, count: number) => `${filter} (${count})`,
    noBrowser: "Couldn't open your browser — try again.",
    notChecked: "Couldn't check which tools are connected.",
    retry: 'Try again',
    noMatch: (query: string) => `No tool here matches “${query}”.`,
    noneConnected: 'Nothing is connected yet.',
    showAll: 'Show all tools',
    // Takes the link as a node, so that each language can place it inside its own sentence.
    missing: (add: ReactNode) => <>Missing a tool? {add} in Settings.</>,
    addServer: 'Add its MCP server',
    notDisconnected: "Couldn't disconnect — try again.",
    disconnected: (name: string) => `Disconnected ${name}.`,
  },
  zh: {
    search: '搜索工具',
    kind: '工具类别',
    counted: (filter: string, count: number) => `${filter}（${count}）`,
    noBrowser: '浏览器没打开，再试一次。',
    notChecked: '没能查到哪些工具已连接。',
    retry: '重试',
    noMatch: (query: string) => `没有和「${query}」匹配的工具。`,
    noneConnected: '还没有连接任何工具。',
    showAll: '显示全部工具',
    missing: (add: ReactNode) => <>没有你要的工具？在设置里{add}。</>,
    addServer: '添加它的 MCP 服务器',
    notDisconnected: '没能断开，再试一次。',
    disconnected: (name: string) => `已断开 ${name}。`,
  },
}

/** These skills are a part of Ombrel and can't be switched off. */
const CORE_SKILLS = ['note-taker', 'wiki', 'markitdown']

export function ToolsTab() {
  const { known, load, setSkillEnabled } = useConnections()
  // The initializer runs only on the first render. The name therefore stays in the search field
  // after the effect below has cleared the request from the store.
  const [query, setQuery] = useState(() => wantedTool()?.name ?? '')
  const [filter, setFilter] = useState<Filter>('all')
  const [keyTool, setKeyTool] = useState<ToolEntry | null>(null)
  // Holds a single tool id, so starting a second browser sign-in moves the mark from the first
  // card to the second.
  const [inBrowser, setInBrowser] = useState<string | null>(null)
  // `newestOnly` is passed as an initializer, so it runs once and the function it returns is kept
  // across renders. A new one on each render couldn't compare one attempt with the next.
  const [beginInBrowser] = useState(newestOnly)
  const texts = TEXTS[useLanguage()]
  const found = findTools(query, filter, known)
  useEffect(loadSitePictures, [])

  function connect(tool: ToolEntry) {
    const way = wayOf(tool)
    if (way === 'google') return void connectGoogle(tool)
    if (way === 'key') return setKeyTool(tool)
    // Taken before the request starts, so each attempt has its own check. If A is started, then B,
    // and A fails late, A's check is false and B keeps its waiting mark.
    const isNewest = beginInBrowser()
    setInBrowser(tool.id)
    ombrel.tools
      .connect(tool.vaultProvider!)
      .catch((error) => showFailure(error, texts.noBrowser))
      .finally(() => isNewest() && setInBrowser(null))
  }

  // Both branches resolve with a reason or null, as the card expects. `disconnectGoogle` isn't
  // told which tool it was, since the sign-in is shared.
  function disconnect(tool: ToolEntry): Promise<string | null> {
    setInBrowser(null)
    return tool.service ? disconnectGoogle() : disconnectTool(tool)
  }

  // An empty list counts as known; only null means that the providers haven't been told yet.
  const isKnown = known.providers !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: the tool is connected once, as soon as it is known to be unconnected
  useEffect(() => {
    const tool = wantedTool()
    if (!isKnown || !tool) return
    // Cleared before connecting, so that the request is used up and opening the tab again doesn't
    // start another sign-in.
    useApp.setState({ toolsConnect: null })
    // A Google tool is only searched for, and its sign-in waits for a click. Tools that are
    // connected, expired or yet to come are left alone as well.
    if (!tool.service && toolState(tool, known) === 'unconnected') connect(tool)
  }, [isKnown])

  return (
    <>
      {known.usage && <UsageStrip usage={known.usage} />}
      <div className="sticky -top-1 z-1 -mx-1 mt-1 grid gap-2.5 bg-surface px-1 pt-2 pb-3">
        <SearchField
          label={texts.search}
          placeholder={`${texts.search}…`}
          value={query}
          onChange={setQuery}
        />
        <Filters filter={filter} known={known} onChange={setFilter} />
      </div>
      {known.hasFailed && !isKnown && (
        <ListFailure text={texts.notChecked} retry={texts.retry} onRetry={load} />
      )}
      {found.length === 0 && (
        <EmptyState
          title={query.trim() ? texts.noMatch(query.trim()) : texts.noneConnected}
          action={
            <Button
              onClick={() => {
                // Both are reset, because either the search or the filter can be what left the
                // list empty.
                setQuery('')
                setFilter('all')
              }}
            >
              {texts.showAll}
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
            isSkillOn={skillSwitch(tool, known)}
            onSwitch={(isOn) => void setSkillEnabled(tool.id, isOn)}
            onConnect={() => connect(tool)}
            onManage={tool.service && (() => manageIn('settings-google-workspace'))}
            onDisconnect={() => disconnect(tool)}
          />
        ))}
      </ul>
      <p className="mt-4 text-center text-sm text-muted">
        {texts.missing(
          <LinkButton onClick={() => manageIn('settings-servers')}>{texts.addServer}</LinkButton>,
        )}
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
  const language = useLanguage()
  const texts = TEXTS[language]
  // Counts over the whole catalogue, regardless of the search. With three connected tools the chip
  // reads "Connected (3)"; with none it shows the plain label.
  const connected = TOOLS.filter((tool) => isConnected(tool, known)).length
  return (
    <Choice
      look="chips"
      label={texts.kind}
      value={filter}
      options={Object.entries(FILTERS[language]).map(([value, label]) => ({
        value: value as Filter,
        label: value === 'connected' && connected > 0 ? texts.counted(label, connected) : label,
      }))}
      onChange={onChange}
    />
  )
}

/** The tool that another screen has opened the dialog for, such as a button in the chat. */
function wantedTool(): ToolEntry | undefined {
  // Reads the store without subscribing, so a later change of `toolsConnect` doesn't render the
  // tab again. When it is null, no id matches and the result is undefined.
  const { toolsConnect } = useApp.getState()
  return TOOLS.find(({ id }) => id === toolsConnect)
}

/** Tools that are called so come before those whose description has the words. */
function findTools(query: string, filter: Filter, known: KnownTools): ToolEntry[] {
  // The query is matched as one phrase, not word by word, against the name and the descriptions in
  // all languages. An empty query is contained in every text, so it excludes nothing.
  const words = query.trim().toLowerCase()
  // Also serves as the sort key: a name match counts 1 and a description match 0, so the name
  // match comes first. The sort is stable, which keeps the catalogue's order within both groups,
  // and it works on the filtered copy, not on `TOOLS`.
  const isCalledSo = ({ name }: ToolEntry) => name.toLowerCase().includes(words)
  return TOOLS.filter(
    (tool) =>
      isInstalled(tool, known.skills) &&
      (isCalledSo(tool) || Object.values(tool.description).join(' ').toLowerCase().includes(words)) &&
      (filter === 'all' || (filter === 'connected' ? isConnected(tool, known) : tool.category === filter)),
  ).sort((one, other) => Number(isCalledSo(other)) - Number(isCalledSo(one)))
}

/**
 * Returns whether the assistant may use the tool's skill, or undefined for no switch. A tool that isn't connected would seem to be in
 * use if its switch were on, so it only has one if the user has switched it off.
 */
function skillSwitch(tool: ToolEntry, known: KnownTools): boolean | undefined {
  // While the skills are still null, `includes` isn't reached and there is no switch yet.
  if (tool.service || !known.skills?.includes(tool.id) || CORE_SKILLS.includes(tool.id)) return undefined
  // Comes before the state check, so that a skill the user switched off can be switched on again
  // even if its tool is no longer connected.
  if (known.skillsOff.includes(tool.id)) return false
  // `|| undefined` matters: a plain false would draw a switch in the off position and dim the
  // card, instead of leaving the switch out.
  return ['built-in', 'connected', 'expired'].includes(toolState(tool, known)) || undefined
}

function manageIn(place: SettingsPlace) {
  useApp.getState().setToolsOpen(false)
  showSettings(place)
}

/** Returns what went wrong, or null when the tool is disconnected. */
async function disconnectTool({ name, vaultProvider }: ToolEntry): Promise<string | null> {
  // Uses `languageNow` because hooks such as `useLanguage` may only be called from components and
  // other hooks.
  const texts = TEXTS[languageNow()]
  // Needs a tool with a `vaultProvider`, which the assertion doesn't check. A refusal is returned
  // for the card to show, and the toast appears only on success.
  const refusal = await refusalOf(ombrel.tools.disconnect(vaultProvider!), texts.notDisconnected)
  if (refusal === null) showActionToast(texts.disconnected(name))
  return refusal
}
