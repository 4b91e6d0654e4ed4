/*
 * Shows one AI application as a list item, with its logo, its main control, other actions and the
 * result of the last change. What is known of the application comes in as a prop, while the
 * running action and the note are read from the store under the application's id. The controls
 * hand their clicks to `changeApp`, which marks the application as busy, reloads the list and
 * stores the note, so the card keeps no state of its own.
 */
import { Check, Download } from 'lucide-react'
import type { WiredApp } from '../../../src/shared/contract/agents.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { THIS_MAC } from '../../ui/machine.ts'
import { AppLogo } from './app-logo.tsx'
import { changeApp, useApps } from './connect-apps.ts'

/**
 * The functions that take a name are for `aria-label`: in a list of cards, a screen reader would
 * otherwise meet many buttons that are all called "Connect".
 */
const TEXTS = {
  en: {
    recommended: 'Recommended',
    connected: 'Connected',
    connect: 'Connect',
    connectApp: (name: string) => `Connect ${name}`,
    connecting: 'Connecting…',
    download: 'Download',
    downloadApp: (name: string) => `Download ${name}`,
    disconnect: 'Disconnect',
    disconnectApp: (name: string) => `Disconnect ${name}`,
    reconnect: 'Reconnect',
    reconnectApp: (name: string) => `Reconnect ${name}`,
    stale: 'Needs reconnecting',
    disconnected: 'Disconnected',
    detected: `Detected on ${THIS_MAC.en}`,
    installed: 'Already installed? Connect',
    installedApp: (name: string) => `Already installed? Connect ${name}`,
  },
  zh: {
    recommended: '推荐',
    connected: '已连接',
    connect: '连接',
    connectApp: (name: string) => `连接 ${name}`,
    connecting: '正在连接…',
    download: '下载',
    downloadApp: (name: string) => `下载 ${name}`,
    disconnect: '断开连接',
    disconnectApp: (name: string) => `断开 ${name}`,
    reconnect: '重新连接',
    reconnectApp: (name: string) => `重新连接 ${name}`,
    stale: '需要重新连接',
    disconnected: '已断开',
    detected: `${THIS_MAC.zh}上已安装`,
    installed: '已经装了？直接连接',
    installedApp: (name: string) => `已经装了？直接连接 ${name}`,
  },
}

export function AppCard({ app }: { app: WiredApp }) {
  // Selecting just this application's entry keeps a change to another one from rendering this card
  // again. The value tells the two actions apart: 'disconnect' locks the buttons, but only
  // 'connect' makes the main one say "Connecting…".
  const busy = useApps(({ busy }) => busy[app.id])
  // Without a note, or during a change, the last paragraph of the card has no child at all, which
  // is what lets `empty:hidden` take it out of the layout.
  const note = useApps(({ notes }) => notes[app.id])
  const texts = TEXTS[useLanguage()]
  return (
    <li className="rounded-lg border border-line bg-card p-3.5 shadow-card">
      <div className="flex min-h-8 items-center gap-2.5">
        <AppLogo id={app.id} name={app.name} />
        <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2.5">
          <h3 className="min-w-0 truncate font-medium text-ink">{app.name}</h3>
          {app.recommended && <Chip tone="accent">{texts.recommended}</Chip>}
        </div>
        <StateControl app={app} isConnecting={busy === 'connect'} isBusy={Boolean(busy)} />
      </div>
      <p className="mt-2 text-sm text-pretty text-muted">{app.description}</p>
      <p className="mt-1.5 flex gap-3 text-sm text-muted">
        <OtherWays app={app} isBusy={Boolean(busy)} />
      </p>
      <p
        role={note?.isError ? 'alert' : 'status'}
        className={classes(
          'mt-2 text-sm wrap-anywhere empty:hidden',
          note?.isError ? 'text-danger' : 'text-muted',
        )}
      >
        {!busy && note?.text}
      </p>
    </li>
  )
}

interface ControlProps {
  app: WiredApp
  isBusy: boolean
}

function StateControl({ app, isBusy, isConnecting }: ControlProps & { isConnecting: boolean }) {
  const texts = TEXTS[useLanguage()]
  // Comes before the check of `isConnecting`, so an application that is being reconnected keeps
  // its "Connected" chip.
  if (app.connected) {
    return (
      <Chip tone="success" icon={<Check size={12} aria-hidden />}>
        {texts.connected}
      </Chip>
    )
  }
  // `isConnecting` matters for an application that wasn't detected: the link in `OtherWays` can
  // connect it too, and the download button would otherwise stay during that.
  if (app.installed || isConnecting) {
    return (
      <Button
        size="sm"
        busy={isConnecting}
        disabled={isBusy}
        aria-label={isConnecting ? undefined : texts.connectApp(app.name)}
        onClick={() => void changeApp(app, 'connect')}
      >
        {isConnecting ? texts.connecting : texts.connect}
      </Button>
    )
  }
  return (
    <Button
      size="sm"
      variant={app.recommended ? 'accent' : 'secondary'}
      icon={<Download size={12} aria-hidden />}
      aria-label={texts.downloadApp(app.name)}
      onClick={() => void ombrel.bot.openUrl(app.download)}
    >
      {texts.download}
    </Button>
  )
}

/** What can be done besides the main button, or why the application isn't connected. */
function OtherWays({ app, isBusy }: ControlProps) {
  const texts = TEXTS[useLanguage()]
  const connect = () => void changeApp(app, 'connect')
  const disconnect = (
    <LinkButton
      disabled={isBusy}
      aria-label={texts.disconnectApp(app.name)}
      onClick={() => void changeApp(app, 'disconnect')}
    >
      {texts.disconnect}
    </LinkButton>
  )
  // The order matters: `stale` and `installed` are looked at only for an application that isn't
  // connected. Reconnecting is the same 'connect' action as the first time.
  if (app.connected) {
    return (
      <>
        <LinkButton disabled={isBusy} aria-label={texts.reconnectApp(app.name)} onClick={connect}>
          {texts.reconnect}
        </LinkButton>
        {disconnect}
      </>
    )
  }
  if (app.stale)
    return (
      <>
        {texts.stale} {disconnect}
      </>
    )
  // An installed application has its connect button in `StateControl`, so only the reason is given
  // here, and no second button.
  if (app.installed) return app.disconnected ? texts.disconnected : texts.detected
  return (
    <LinkButton disabled={isBusy} aria-label={texts.installedApp(app.name)} onClick={connect}>
      {texts.installed}
    </LinkButton>
  )
}
