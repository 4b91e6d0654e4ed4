// Offers once to connect the AI applications on this machine to Ombrel. Later, the user finds them in Tools & Agents.

import { Check, CircleAlert } from 'lucide-react'
import { type FormEvent, useId, useState } from 'react'
import type { WiredApp } from '../../../src/shared/contract/agents.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { CheckBox } from '../../ui/fields/check-box.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Dialog } from '../../ui/overlays/dialog.tsx'
import { Spinner } from '../../ui/spinner.tsx'
import { AppLogo } from './app-logo.tsx'
import { changeApp, useApps } from './connect-apps.ts'
import { isOffered, markOffered } from './use-connect-offer.ts'

/** So that the user sees that it has worked before the dialog closes. */
const CLOSE_MS = 800

/**
 * Both languages need the same keys, since the components read them without knowing which language
 * they got.
 */
const TEXTS = {
  en: {
    title: 'Connect Ombrel to your AI apps',
    intro: "They'll get Ombrel's meeting notes, wiki and tools via MCP.",
    isConnected: 'connected',
    notConnected: "couldn't connect",
    connectingApp: (name: string) => `Connecting ${name}`,
    someFailed: "Some apps couldn't be wired — retry anytime from Tools → Agents.",
    restart:
      'Connected. Quit those apps completely and open them again, or start a new session in the terminal ones, and Ombrel will be there.',
    close: 'Close',
    done: 'Done',
    skip: 'Skip for now',
    connecting: 'Connecting…',
    connected: 'Connected',
    connect: (count: number) => `Connect (${count})`,
  },
  zh: {
    title: '把 Ombrel 连接到你的 AI 应用',
    intro: '它们可以通过 MCP 使用 Ombrel 的会议笔记、知识库和工具。',
    isConnected: '已连接',
    notConnected: '没连上',
    connectingApp: (name: string) => `正在连接 ${name}`,
    someFailed: '有些应用没连上。随时可以在「工具与 Agent」里重试。',
    restart: '已连接。把这些应用完全退出再打开（终端里的新开一个会话），就能用上 Ombrel。',
    close: '关闭',
    done: '完成',
    skip: '暂时跳过',
    connecting: '正在连接…',
    connected: '已连接',
    connect: (count: number) => `连接（${count}）`,
  },
}

/**
 * Null in the state until a run has ended. Both fields can be true after one run, when one
 * application failed and another left a hint.
 */
interface Outcome {
  hasFailed: boolean
  /** Some applications notice the change only after a restart. */
  needsRestart: boolean
}

/**
 * The rows come from the `agents` prop and not from the store that `changeApp` refreshes. So an
 * application that has just been connected keeps its place among the offered ones, and
 * `OfferedApp` shows the progress in its row.
 */
export function ConnectOffer({ agents, onClose }: { agents: WiredApp[]; onClose: () => void }) {
  const form = useId()
  const texts = TEXTS[useLanguage()]
  const offered = agents.filter(isOffered)
  // Computed on the first render only, so later renders don't undo the user's choice. If two
  // applications are offered and one of them has `mayConnectUnasked`, that one starts ticked and
  // the button says "Connect (1)".
  const [checked, setChecked] = useState(
    () => new Set(offered.flatMap(({ id, mayConnectUnasked }) => (mayConnectUnasked ? [id] : []))),
  )
  const [isRunning, setRunning] = useState(false)
  const [outcome, setOutcome] = useState<Outcome | null>(null)

  // Handles each submit of the form. The footer's "Close" and "Done" are submit buttons as well,
  // so once there is an outcome, submitting closes the dialog instead of connecting again.
  async function connect(event: FormEvent) {
    event.preventDefault()
    if (isRunning) return
    if (outcome) return close()
    // Recorded before the work begins, so the offer counts as made even if Ombrel quits halfway.
    markOffered()
    setRunning(true)
    leaveOut(offered.filter(({ id }) => !checked.has(id)))
    const notes = []
    // One after the other, in the order shown. `changeApp` turns a failed request into a note
    // instead of throwing, so the remaining applications still get their turn.
    for (const app of offered) if (checked.has(app.id)) notes.push(await changeApp(app, 'connect'))
    setRunning(false)
    // An undefined note means success with nothing to add, and a note that isn't an error is a
    // hint, taken here as the need to restart. So undefined and one hint give `hasFailed` false
    // and `needsRestart` true.
    const hasFailed = notes.some((note) => note?.isError)
    const needsRestart = notes.some((note) => note && !note.isError)
    setOutcome({ hasFailed, needsRestart })
    // Calls `onClose` and not `close`: this function still sees the `outcome` of the render it
    // began in, which is null, so `close` would leave out everything that was offered, even what
    // has just been connected.
    if (!hasFailed && !needsRestart) setTimeout(onClose, CLOSE_MS)
  }

  function close() {
    if (isRunning) return
    // Skipping leaves out all offered applications, ticked or not. After a run this isn't needed,
    // as `connect` has already left out the unticked ones.
    if (!outcome) leaveOut(offered)
    markOffered()
    onClose()
  }

  function toggle(id: string) {
    // A copy, because React compares the state by identity and would ignore a change made inside
    // the same set.
    const next = new Set(checked)
    // `delete` returns whether the id was there, so an id that was missing is added. With a and b
    // ticked, toggling a leaves b, and toggling it again brings a back.
    if (!next.delete(id)) next.add(id)
    setChecked(next)
  }

  return (
    <Dialog
      open
      isOnce
      busy={isRunning}
      onClose={close}
      // Without an answer, the offer comes back at the next start.
      onLeave={onClose}
      title={texts.title}
      description={texts.intro}
      footer={
        <Footer form={form} count={checked.size} isRunning={isRunning} outcome={outcome} onClose={close} />
      }
    >
      <form id={form} onSubmit={(event) => void connect(event)}>
        <ul className="space-y-1">
          {offered.map((app) => (
            <OfferedApp
              key={app.id}
              app={app}
              isChecked={checked.has(app.id)}
              isLocked={isRunning || outcome !== null}
              onToggle={() => toggle(app.id)}
            />
          ))}
          {agents.map(
            (app) =>
              app.connected && (
                <li key={app.id} className="flex items-center gap-2.5 py-1 pl-5.5 text-muted">
                  <AppLogo id={app.id} name={app.name} size={26} />
                  <span className="min-w-0 flex-1 truncate">{app.name}</span>
                  <Check size={13} aria-hidden />
                  <span className="text-sm">{texts.isConnected}</span>
                </li>
              ),
          )}
        </ul>
      </form>
    </Dialog>
  )
}

/** The next start of Ombrel would otherwise connect what the user has just left out. */
function leaveOut(apps: WiredApp[]): void {
  // Nobody waits for this, and a failure is dropped without a message. The list is empty if
  // everything was ticked.
  ombrel.agents.leaveOut(apps.map(({ id }) => id)).catch(() => {})
}

interface OfferedAppProps {
  app: WiredApp
  isChecked: boolean
  /**
   * Stays true after the run, so the ticks keep showing what was tried.
   */
  isLocked: boolean
  onToggle: () => void
}

function OfferedApp({ app, isChecked, isLocked, onToggle }: OfferedAppProps) {
  const texts = TEXTS[useLanguage()]
  const isBusy = useApps(({ busy }) => Boolean(busy[app.id]))
  // The store's list may still be null here, since the dialog gets its applications as a prop.
  // That counts as not connected.
  const isConnected = useApps(({ apps }) => Boolean(apps?.find(({ id }) => id === app.id)?.connected))
  // Hints are passed over: only the text of an error appears below the row.
  const failure = useApps(({ notes }) => (notes[app.id]?.isError ? notes[app.id]?.text : undefined))
  return (
    <li>
      <div className="flex items-center gap-2.5">
        <div className="min-w-0 flex-1">
          <CheckBox checked={isChecked} disabled={isLocked} onChange={onToggle}>
            <span className="-mt-0.75 flex min-w-0 items-center gap-2.5">
              <AppLogo id={app.id} name={app.name} size={26} />
              <span className="truncate text-ink">{app.name}</span>
            </span>
          </CheckBox>
        </div>
        {failure && <span className="text-sm text-danger">{texts.notConnected}</span>}
        {isBusy && <Spinner label={texts.connectingApp(app.name)} />}
        {!isBusy && isConnected && <Check size={14} aria-label={texts.connected} className="text-success" />}
        {failure && <CircleAlert size={14} aria-hidden className="text-danger" />}
      </div>
      {failure && <p className="pb-1 pl-5.5 text-sm text-pretty wrap-anywhere text-muted">{failure}</p>}
    </li>
  )
}

interface FooterProps {
  /**
   * The id of the form in the dialog's body. The footer is handed to the dialog separately and
   * lies outside that form, so its submit buttons have to name it.
   */
  form: string
  /** How many applications are chosen. */
  count: number
  isRunning: boolean
  outcome: Outcome | null
  onClose: () => void
}

function Footer({ form, count, isRunning, outcome, onClose }: FooterProps) {
  const texts = TEXTS[useLanguage()]
  // A failure goes before a hint: if both occurred, the text about the failure is shown and the
  // one about restarting isn't.
  if (outcome?.hasFailed || outcome?.needsRestart) {
    return (
      <>
        <p role="status" className="mr-auto text-sm text-pretty text-muted">
          {outcome.hasFailed ? texts.someFailed : texts.restart}
        </p>
        <Button type="submit" form={form} variant="primary">
          {outcome.hasFailed ? texts.close : texts.done}
        </Button>
      </>
    )
  }
  // Also shown after a run without failures or hints, for the short time until the dialog closes
  // by itself. The main button then says "Connected" and is disabled, as it is when nothing is
  // ticked.
  return (
    <>
      <Button variant="quiet" disabled={isRunning} onClick={onClose}>
        {texts.skip}
      </Button>
      <Button
        type="submit"
        form={form}
        variant="primary"
        busy={isRunning}
        disabled={count === 0 || outcome !== null}
        icon={outcome && <Check size={14} aria-hidden />}
      >
        {isRunning ? texts.connecting : outcome ? texts.connected : texts.connect(count)}
      </Button>
    </>
  )
}
