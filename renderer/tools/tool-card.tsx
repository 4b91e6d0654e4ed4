/*
 * Renders one tool as a list item: name, description, optional usage, an optional skill switch and
 * a control that fits its connection state. Choosing to disconnect in that control only opens a
 * question inside the card. Confirming the question runs the parent's `onDisconnect`, whose answer
 * is kept as the alert text and handed back to the question as a boolean.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import type { Meter } from '../app/usage.ts'
import { AppIcon } from '../ui/app-icon.tsx'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { classes } from '../ui/classes.ts'
import { Toggle } from '../ui/fields/toggle.tsx'
import { useLanguage } from '../ui/language.ts'
import type { ToolEntry } from './catalogue.ts'
import { DisconnectQuestion, ToolMenu } from './tool-menu.tsx'
import type { ToolState } from './tool-state.ts'
import { ToolUsage } from './usage-strip.tsx'

const TEXTS = {
  en: {
    on: 'On — switch off to hide it from the assistant',
    off: 'Off — the assistant never uses it',
    onOrOff: (name: string) => `${name} on or off for the assistant`,
    active: 'Active',
    soon: 'Coming soon',
    soonMore: 'Not wired up yet — soon',
    connectTool: (name: string) => `Connect ${name}`,
    connect: 'Connect',
    inBrowser: 'In your browser…',
    inBrowserMore: 'Finish in your browser, or click to open it again',
  },
  zh: {
    on: '已启用。关闭后，助理就看不到它',
    off: '已关闭，助理不会用它',
    onOrOff: (name: string) => `允许助理使用 ${name}`,
    active: '可用',
    soon: '即将推出',
    soonMore: '还没接好，很快就来',
    connectTool: (name: string) => `连接 ${name}`,
    connect: '连接',
    inBrowser: '在浏览器里继续…',
    inBrowserMore: '在浏览器里完成，或点这里重新打开',
  },
}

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

/**
 * The rest object `connection` is spread into `StateControl` first, and `onDisconnect={ask}` comes
 * after it and replaces the parent's handler. With the order reversed, the menu would disconnect
 * without asking.
 */
export function ToolCard({ tool, meter, isSkillOn, onSwitch, ...connection }: ToolCardProps) {
  const { onDisconnect } = connection
  const language = useLanguage()
  const texts = TEXTS[language]
  const [isAsking, setAsking] = useState(false)
  // Shown only while the question is open. The alert paragraph itself stays in the page, empty,
  // because screen readers announce text put into an existing alert more reliably than one added
  // together with its text.
  const [refusal, setRefusal] = useState<string | null>(null)

  // The old reason is cleared before the wait, so a second attempt doesn't run beneath the message
  // of the first. The result is true only for a null reason; a text gives false and appears in the
  // alert.
  async function disconnect() {
    setRefusal(null)
    const reason = await onDisconnect()
    setRefusal(reason)
    return reason === null
  }

  // Closing the question hides a refusal but leaves it in the state, so it has to be cleared here
  // or it would reappear with the next question.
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
          <span title={isSkillOn ? texts.on : texts.off} className="flex">
            <Toggle label={texts.onOrOff(tool.name)} checked={isSkillOn} onChange={onSwitch} />
          </span>
        )}
        <StateControl {...connection} tool={tool} onDisconnect={ask} />
      </div>
      <p className={classes('mt-2 text-sm text-pretty text-muted', isSkillOn === false && 'opacity-50')}>
        {tool.description[language]}
      </p>
      {meter && <ToolUsage meter={meter} />}
      {isAsking && <DisconnectQuestion tool={tool} onConfirm={disconnect} onClose={() => setAsking(false)} />}
      <p role="alert" className="mt-2 text-sm text-danger empty:hidden">
        {isAsking && refusal}
      </p>
    </li>
  )
}

/**
 * `onDisconnect` is typed anew because here it merely opens the question and returns nothing,
 * whereas the card's own prop does the work and resolves with a reason.
 */
type StateControlProps = Pick<ToolCardProps, 'tool' | 'state' | 'isInBrowser' | 'onConnect' | 'onManage'> & {
  onDisconnect: () => void
}

function StateControl({ tool, state, isInBrowser, onConnect, onManage, onDisconnect }: StateControlProps) {
  const texts = TEXTS[useLanguage()]
  switch (state) {
    // Nothing is drawn until the state is known, so a connected tool never offers a Connect button
    // for a moment.
    case 'unknown':
      return null
    case 'built-in':
      return (
        <Chip tone="success" icon={<Check size={12} aria-hidden />}>
          {texts.active}
        </Chip>
      )
    case 'coming-soon':
      return <Chip title={texts.soonMore}>{texts.soon}</Chip>
    // The button stays enabled while the browser is open, so another click calls `onConnect`
    // again.
    case 'unconnected':
      return (
        <Button
          size="sm"
          aria-label={texts.connectTool(tool.name)}
          title={isInBrowser ? texts.inBrowserMore : undefined}
          onClick={onConnect}
        >
          {isInBrowser ? texts.inBrowser : texts.connect}
        </Button>
      )
    // Takes 'connected' and 'expired'. A state newly added to `ToolState` would also land here and
    // look connected unless it gets its own case.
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
