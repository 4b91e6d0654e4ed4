import { Check } from 'lucide-react'
import { useState } from 'react'
import { AppIcon } from '../app/app-icon.tsx'
import type { Meter } from '../app/usage.ts'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { classes } from '../ui/classes.ts'
import { Toggle } from '../ui/fields/toggle.tsx'
import type { ToolEntry } from './catalogue.ts'
import { DisconnectQuestion, ToolMenu } from './tool-menu.tsx'
import type { ToolState } from './tool-state.ts'
import { ToolUsage } from './usage-strip.tsx'

interface ToolCardProps {
  tool: ToolEntry
  state: ToolState
  /** The browser is open for the user to sign in there. */
  isInBrowser: boolean
  meter?: Meter
  /** Whether the assistant may use the tool's skill. Undefined when it has none that can be switched off. */
  isSkillOn?: boolean
  onSwitch: (isOn: boolean) => void
  onConnect: () => void
  onManage?: () => void
  /** Returns what went wrong, or null when the tool is disconnected. */
  onDisconnect: () => Promise<string | null>
}

export function ToolCard({ tool, meter, isSkillOn, onSwitch, ...connection }: ToolCardProps) {
  const { onDisconnect } = connection
  const [isAsking, setAsking] = useState(false)
  const [refusal, setRefusal] = useState<string | null>(null)

  async function disconnect() {
    setRefusal(null)
    const reason = await onDisconnect()
    setRefusal(reason)
    return reason === null
  }

  function ask() {
    setRefusal(null)
    setAsking(true)
  }

  return (
    <li className="rounded-lg border border-line bg-card p-3.5 shadow-card">
      <div className="flex min-h-8 items-center gap-2.5">
        <div
          className={classes('flex min-w-0 flex-1 items-center gap-2.5', isSkillOn === false && 'opacity-50')}
        >
          <AppIcon name={tool.name} logo={tool.logo} size={32} />
          <h3 className="min-w-0 truncate font-medium text-ink">{tool.name}</h3>
        </div>
        {isSkillOn !== undefined && (
          <span
            title={
              isSkillOn
                ? 'On — switch off to hide it from the assistant'
                : 'Off — the assistant never uses it'
            }
            className="flex"
          >
            <Toggle
              label={`${tool.name} on or off for the assistant`}
              checked={isSkillOn}
              onChange={onSwitch}
            />
          </span>
        )}
        <StateControl {...connection} tool={tool} onDisconnect={ask} />
      </div>
      <p className={classes('mt-2 text-sm text-pretty text-muted', isSkillOn === false && 'opacity-50')}>
        {tool.description}
      </p>
      {meter && <ToolUsage meter={meter} />}
      {isAsking && <DisconnectQuestion tool={tool} onConfirm={disconnect} onClose={() => setAsking(false)} />}
      <p role="alert" className="mt-2 text-sm text-danger empty:hidden">
        {isAsking && refusal}
      </p>
    </li>
  )
}

type StateControlProps = Pick<ToolCardProps, 'tool' | 'state' | 'isInBrowser' | 'onConnect' | 'onManage'> & {
  onDisconnect: () => void
}

function StateControl({ tool, state, isInBrowser, onConnect, onManage, onDisconnect }: StateControlProps) {
  switch (state) {
    case 'unknown':
      return null
    case 'built-in':
      return (
        <Chip tone="success" icon={<Check size={12} aria-hidden />}>
          Active
        </Chip>
      )
    case 'coming-soon':
      return <Chip title="Not wired up yet — soon">Coming soon</Chip>
    case 'unconnected':
      return (
        <Button
          size="sm"
          aria-label={`Connect ${tool.name}`}
          title={isInBrowser ? 'Finish in your browser, or click to open it again' : undefined}
          onClick={onConnect}
        >
          {isInBrowser ? 'In your browser…' : 'Connect'}
        </Button>
      )
    default:
      return (
        <ToolMenu
          tool={tool}
          isExpired={state === 'expired'}
          onReconnect={onConnect}
          onManage={onManage}
          onDisconnect={onDisconnect}
        />
      )
  }
}
