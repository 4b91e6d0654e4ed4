/*
 * Draws the card of one AI application, with its state, a main button and secondary links. The
 * card reads from a shared store which change is under way for the application and what note was
 * left about it, both looked up by id. Clicks go through changeApp, apart from the download, which
 * opens a page. The main control and the links pick what to show from the same flags of the
 * application, so a change to one usually concerns the other.
 */
import { Check, Download } from 'lucide-react'
import type { WiredApp } from '../../../src/shared/contract/ai-apps.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { classes } from '../../ui/classes.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { AppLogo } from './app-logo.tsx'
import { changeApp, useApps } from './connect-apps.ts'

export function AppCard({ app }: { app: WiredApp }) {
  const busy = useApps(({ busy }) => busy[app.id])
  const note = useApps(({ notes }) => notes[app.id])
  return (
    <li className="rounded-lg border border-line bg-card p-3.5 shadow-card">
      <div className="flex min-h-8 items-center gap-2.5">
        <AppLogo id={app.id} name={app.name} />
        <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2.5">
          <h3 className="min-w-0 truncate font-medium text-ink">{app.name}</h3>
          {app.recommended && <Chip tone="accent">Recommended</Chip>}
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

/**
 * `isBusy` is true during any change to this application, so a second one can't be started from
 * the card meanwhile.
 */
interface ControlProps {
  app: WiredApp
  isBusy: boolean
}

function StateControl({ app, isBusy, isConnecting }: ControlProps & { isConnecting: boolean }) {
  if (app.connected) {
    return (
      <Chip tone="success" icon={<Check size={12} aria-hidden />}>
        Connected
      </Chip>
    )
  }
  // An application that wasn't detected can still be connected through the link "Already
  // installed? Connect". While that runs, this branch replaces Download with the busy button.
  if (app.installed || isConnecting) {
    return (
      <Button
        size="sm"
        busy={isConnecting}
        disabled={isBusy}
        aria-label={isConnecting ? undefined : `Connect ${app.name}`}
        onClick={() => void changeApp(app, 'connect')}
      >
        {isConnecting ? 'Connecting…' : 'Connect'}
      </Button>
    )
  }
  return (
    <Button
      size="sm"
      variant={app.recommended ? 'accent' : 'secondary'}
      icon={<Download size={12} aria-hidden />}
      aria-label={`Download ${app.name}`}
      onClick={() => void ombrel.bot.openUrl(app.download)}
    >
      Download
    </Button>
  )
}

/** What can be done besides the main button, or why the application isn't connected. */
function OtherWays({ app, isBusy }: ControlProps) {
  // Shared by "Reconnect" and "Already installed? Connect": both ask for the same change.
  const connect = () => void changeApp(app, 'connect')
  const disconnect = (
    <LinkButton
      disabled={isBusy}
      aria-label={`Disconnect ${app.name}`}
      onClick={() => void changeApp(app, 'disconnect')}
    >
      Disconnect
    </LinkButton>
  )
  if (app.connected) {
    return (
      <>
        <LinkButton disabled={isBusy} aria-label={`Reconnect ${app.name}`} onClick={connect}>
          Reconnect
        </LinkButton>
        {disconnect}
      </>
    )
  }
  // The order matters: an application can be both stale and installed, and "Detected on this Mac"
  // would then hide that its connection needs renewing. Disconnect is offered here as well, so a
  // stale connection can be removed without renewing it first.
  if (app.stale) return <>Needs reconnecting {disconnect}</>
  if (app.installed) return app.disconnected ? 'Disconnected' : 'Detected on this Mac'
  return (
    <LinkButton disabled={isBusy} aria-label={`Already installed? Connect ${app.name}`} onClick={connect}>
      Already installed? Connect
    </LinkButton>
  )
}
