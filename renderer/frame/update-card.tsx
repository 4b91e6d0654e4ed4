/*
 * Offers a restart that installs a downloaded update, and explains in one line what is happening
 * or what stands in the way. Two things shape the card: whether a recording runs, and the state of
 * the last click, which `useRestart` keeps. A click asks the core to relaunch, and the core's
 * answer becomes the next state, from which the button's label, its spinner and the explanation
 * are derived. If the core says that it is quitting but the card is still there after `QUIT_MS`,
 * the state turns to `failed`.
 */
import { RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { UpdateState } from '../../src/shared/contract/update.ts'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { useLanguage } from '../ui/language.ts'
import { MenuControl } from '../ui/overlays/menu.tsx'
import { Spinner } from '../ui/spinner.tsx'

/** What has become of a click on "Restart". When it is `queued`, the update is still being unpacked; Ombrel restarts afterwards. */
type Restart = 'none' | 'asking' | 'quitting' | 'queued' | 'deferred' | 'failed'

/** If Ombrel hasn't quit by then, something has failed. */
const QUIT_MS = 30_000

/**
 * The keys `failed`, `queued` and `deferred` must keep the names of the states in `Restart`, since
 * `explanation` uses the state itself as the key.
 */
const TEXTS = {
  en: {
    title: 'App update',
    ready: 'Update ready',
    news: "What's new",
    now: 'Restart now',
    whenReady: 'Restart when ready',
    restarting: 'Restarting…',
    soon: 'Restarting soon…',
    afterMeeting: 'Restart after meeting',
    failed: "Couldn't restart — quit and reopen Ombrel to finish.",
    queued: 'Unpacking the update — Ombrel restarts by itself in a moment.',
    deferred: 'Ombrel is still finishing something — try again in a moment.',
    inMeeting: "You're in a meeting — restart when it's done.",
    unpacking: 'Unpacking the update — a minute at most, then restart.',
    quick: 'Takes a few seconds — your agents reconnect automatically.',
  },
  zh: {
    title: '应用更新',
    ready: '更新已就绪',
    news: '新功能',
    now: '立即重启',
    whenReady: '就绪后重启',
    restarting: '正在重启…',
    soon: '即将重启…',
    afterMeeting: '会议结束后重启',
    failed: '没能重启——请退出并重新打开 Ombrel，完成更新。',
    queued: '正在解压更新——Ombrel 稍后会自动重启。',
    deferred: 'Ombrel 还有事没做完——请稍后再试。',
    inMeeting: '你正在开会——结束后再重启。',
    unpacking: '正在解压更新——最多一分钟，然后就可以重启。',
    quick: '只要几秒，agent 会自动重新连接。',
  },
}

/** The part of the account menu that offers to restart Ombrel, so that a downloaded update is installed. */
export function UpdateCard({ update }: { update: UpdateState }) {
  const texts = TEXTS[useLanguage()]
  const recording = useApp(isRecording)
  const [restart, startRestart] = useRestart()
  // While one of these holds, the control is disabled, so a second click can't send another
  // request. `deferred` and `failed` are left out on purpose: after them the user may try again.
  const isBusy = restart === 'asking' || restart === 'quitting' || restart === 'queued'
  // The update is still being unpacked. The button stays usable then and only changes its label,
  // because the core can answer such a click with `staging` and restart later.
  const isStaging = update.phase === 'staging'

  // The outcome of a click comes before the general advice. With `deferred` during a recording,
  // for example, the text is that of `deferred`, although the button has already given way to the
  // note about the meeting.
  function explanation(): string {
    if (restart === 'failed' || restart === 'queued' || restart === 'deferred') return texts[restart]
    if (recording) return texts.inMeeting
    return isStaging ? texts.unpacking : texts.quick
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't stand in a menu
    <div role="group" aria-label={texts.title} className="m-1 mb-2 rounded-md bg-ink/4 p-2.5">
      <div className="flex items-center gap-2 font-medium">
        <span className="grid size-5 place-items-center rounded-sm bg-accent text-on-accent">
          <RefreshCw size={12} aria-hidden />
        </span>
        {texts.ready}
        {update.version && (
          <Chip className="ml-auto">
            {update.current} → {update.version}
          </Chip>
        )}
      </div>
      <p aria-live="polite" className="mt-1.5 text-sm text-muted">
        {explanation()}
      </p>
      <div className="mt-2.5 flex items-center gap-1">
        {recording ? (
          <span className="flex h-6 items-center px-1 text-sm text-faint">{texts.afterMeeting}</span>
        ) : (
          <MenuControl disabled={isBusy} onSelect={startRestart}>
            {/* This doesn't use `busy`: a disabled button takes no keys, not even those that lead to the next item. */}
            <Button
              variant="primary"
              size="sm"
              icon={isBusy && <Spinner size={12} />}
              className="data-disabled:opacity-60"
            >
              {restart === 'queued'
                ? texts.soon
                : isBusy
                  ? texts.restarting
                  : isStaging
                    ? texts.whenReady
                    : texts.now}
            </Button>
          </MenuControl>
        )}
        <MenuControl onSelect={() => void ombrel.tools.openWeb(update.notesUrl || '/download')}>
          <Button variant="quiet" size="sm">
            {texts.news}
          </Button>
        </MenuControl>
      </div>
    </div>
  )
}

/**
 * Keeps the state of a restart, and returns it with the function that begins one. The state lives
 * in the card rather than in the button, so it outlasts the button's absence during a recording.
 */
function useRestart() {
  const [restart, setRestart] = useState<Restart>('none')

  useEffect(() => {
    // Only `quitting` starts the clock. `queued` still waits for the unpacking, for which this
    // limit isn't meant.
    if (restart !== 'quitting') return
    const timer = setTimeout(() => setRestart('failed'), QUIT_MS)
    // Runs when the state changes or the card goes, so an old timer can't put `failed` over a
    // newer state.
    return () => clearTimeout(timer)
  }, [restart])

  async function start() {
    // Set before the call, so that the button is already disabled while the answer is awaited.
    setRestart('asking')
    const answer = await ombrel.update.relaunch().catch(() => null)
    // Translates the core's status into a state of the card: `staging` becomes `queued`, for
    // instance, and `not-ready` leads back to the plain button.
    const outcomes = {
      staging: 'queued',
      deferred: 'deferred',
      quitting: 'quitting',
      'not-ready': 'none',
    } as const
    // A call that was rejected has left `null`, which counts as `not-ready`: the state returns to
    // `none`, and the button can be used again.
    setRestart(outcomes[answer?.status ?? 'not-ready'])
  }
  // Without `as const`, the type would be an array of either kind, and the caller couldn't take
  // the two apart with their own types.
  return [restart, start] as const
}
