// The tab "Agents" of the dialog Tools & Agents: other AI applications that can use what Ombrel knows. A user who wants to hand a
// meeting to one, but has none connected, is led here.

import { ArrowRight } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import type { HandoffContext } from '../../../src/shared/contract/win.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { ListPlaceholder } from '../../ui/list-placeholder.tsx'
import { THIS_MAC } from '../../ui/machine.ts'
import { AppCard } from './app-card.tsx'
import { changeApp, clearNotes, handOver, loadApps, pickConnected, useApps } from './connect-apps.ts'

const TEXTS = {
  en: {
    failed: `Couldn't check which agents are on ${THIS_MAC.en}.`,
    retry: 'Try again',
    title: 'Your memory, in every AI tool',
    intro: `Connecting an agent gives it access to your Ombrel knowledge — meetings, docs, and journal — over a local MCP server. The files stay on ${THIS_MAC.en}; what an agent reads there goes to its language model.`,
    ready: (name: string) => `${name} connected — you're ready`,
    finish: 'Finish handoff',
    connect: 'Connect an agent to finish your handoff',
    // The title is passed in as a node, so that each language can place it in its own sentence
    // while the caller decides how it looks.
    tried: (meeting: ReactNode) => (
      <>
        You tried to hand off {meeting}, but no agent is connected yet. Pick one below to run it. Your
        meeting, notes, and actions are saved and waiting.
      </>
    ),
    automatic: 'Installed agents connect automatically. ',
    download: "Don't have one yet? Download it below — we recommend Claude Desktop.",
  },
  zh: {
    failed: `没能查到${THIS_MAC.zh}上有哪些 agent。`,
    retry: '重试',
    title: '你的记忆，每个 AI 工具都能用',
    intro: `连接后，agent 就能通过本地的 MCP 服务器使用你在 Ombrel 里的会议、文档和日志。文件存在${THIS_MAC.zh}上；agent 读到的内容会交给它的语言模型。`,
    ready: (name: string) => `${name} 已连接，可以开始了`,
    finish: '完成交接',
    connect: '连接一个 agent，完成交接',
    tried: (meeting: ReactNode) => (
      <>你想交接「{meeting}」，但还没有连接 agent。在下面选一个来做。会议、笔记和待办都已保存，等着你。</>
    ),
    automatic: '已安装的 agent 会自动连接。',
    download: '还没有 agent？在下面下载，我们推荐 Claude Desktop。',
  },
}

/**
 * Until the applications are known, the introduction is shown even if there is a hand-off, because
 * Handoff needs the list to say whether one is ready.
 */
export function AgentsTab() {
  const texts = TEXTS[useLanguage()]
  const { apps, hasFailed } = useApps()
  const handoff = useApp((app) => app.handoff)
  // Loads the list on opening and again whenever the window gets the focus. The cleanup must
  // remove the same function that was added, or the list would go on loading after the tab has
  // closed. It also clears the notes, so old messages don't show up on the cards next time.
  useEffect(() => {
    void loadApps()
    // The user may come back from installing an application.
    window.addEventListener('focus', loadApps)
    return () => {
      window.removeEventListener('focus', loadApps)
      clearNotes()
    }
  }, [])
  useConnectedForHandoff(handoff)
  return (
    <div className="mt-4">
      {handoff && apps ? <Handoff handoff={handoff} /> : <Introduction />}
      {apps ? (
        <ul className="mt-4 grid grid-cols-2 gap-3 max-sm:grid-cols-1">
          {apps.map((app) => (
            <AppCard key={app.id} app={app} />
          ))}
        </ul>
      ) : (
        <ListPlaceholder {...texts} hasFailed={hasFailed} onRetry={loadApps} />
      )}
    </div>
  )
}

function Introduction() {
  const { title, intro } = TEXTS[useLanguage()]
  return (
    <section>
      <h2 className="font-semibold text-ink">{title}</h2>
      <p className="mt-1 text-pretty text-muted">{intro}</p>
    </section>
  )
}

/**
 * Has two forms: once an application is connected it offers to finish, and until then it asks the
 * user to connect one. Connecting from a card below updates the shared store, which moves it from
 * one form to the other.
 */
function Handoff({ handoff }: { handoff: HandoffContext }) {
  const apps = useApps(({ apps }) => apps) ?? []
  const ready = pickConnected(apps)
  const texts = TEXTS[useLanguage()]
  // True if an installed application, not disconnected by the user, has to be connected by hand.
  // The sentence saying that installed agents connect automatically is then dropped, as it
  // wouldn't hold for that one.
  const isLeftOut = apps.some((app) => app.installed && !app.disconnected && !app.mayConnectUnasked)

  async function finish() {
    if (!ready) return
    // The prompt goes to the application that pickConnected chose. handOver reports whether it was
    // copied and what to tell the user, and the toast appears in both cases.
    const { isCopied, said } = await handOver(ready, handoff.prompt)
    // Without the prompt, the user has to try again.
    if (isCopied) useApp.getState().setToolsOpen(false)
    showActionToast(said, isCopied ? 'success' : 'error')
  }

  if (ready) {
    return (
      <section className="flex flex-wrap items-center justify-between gap-3 rounded-lg bg-success/10 px-4 py-3">
        <p role="status" className="font-medium text-ink">
          {texts.ready(ready.name)}
        </p>
        <Button variant="primary" onClick={() => void finish()}>
          <span className="flex items-center gap-1.5">
            {texts.finish}
            <ArrowRight size={14} aria-hidden />
          </span>
        </Button>
      </section>
    )
  }
  return (
    <section className="rounded-lg bg-canvas px-4 py-3">
      <h2 className="font-semibold text-ink">{texts.connect}</h2>
      <p className="mt-1 text-pretty wrap-anywhere text-muted">
        {texts.tried(<strong className="font-medium text-ink">{handoff.meetingTitle}</strong>)}
      </p>
      <p className="mt-1 text-sm text-faint">
        {!isLeftOut && texts.automatic}
        {texts.download}
      </p>
    </section>
  )
}

/** Connects what is installed, once for each hand-off, except for what the user has disconnected. */
function useConnectedForHandoff(handoff: HandoffContext | null) {
  const apps = useApps(({ apps }) => apps)
  // Holds the ids already tried for the current hand-off. A ref fits because changing it must not
  // cause another render.
  const tried = useRef({ handoff, ids: new Set<string>() })
  useEffect(() => {
    // Hand-offs are compared by identity, so a new object starts with an empty set and each
    // application gets another try.
    if (tried.current.handoff !== handoff) tried.current = { handoff, ids: new Set() }
    if (!handoff) return
    for (const app of apps ?? []) {
      // The effect runs again whenever the list changes, for example after a reload on focus.
      // Without the check of the ids, an application that failed to connect would be tried again
      // each time.
      if (!app.mayConnectUnasked || tried.current.ids.has(app.id)) continue
      // Recorded before the connection starts, so that a change to the list in the meantime can't
      // start a second one.
      tried.current.ids.add(app.id)
      void changeApp(app, 'connect')
    }
  }, [handoff, apps])
}
