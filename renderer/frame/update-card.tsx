import { RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { UpdateState } from '../../src/shared/contract/system.ts'
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { MenuControl } from '../ui/overlays/menu.tsx'
import { Spinner } from '../ui/spinner.tsx'

/** What has become of a click on "Restart". When it is `queued`, the update is still being unpacked; Ombrel restarts afterwards. */
type Restart = 'none' | 'asking' | 'quitting' | 'queued' | 'deferred' | 'failed'

/** If Ombrel hasn't quit by then, something has failed. */
const QUIT_MS = 30_000

/** The part of the account menu that offers to restart Ombrel, so that a downloaded update is installed. */
export function UpdateCard({ update }: { update: UpdateState }) {
  const recording = useApp(isRecording)
  const [restart, startRestart] = useRestart()
  const isBusy = restart === 'asking' || restart === 'quitting' || restart === 'queued'
  const isStaging = update.phase === 'staging'

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't stand in a menu
    <div role="group" aria-label="App update" className="m-1 mb-2 rounded-md bg-ink/4 p-2.5">
      <div className="flex items-center gap-2 font-medium">
        <span className="grid size-5 place-items-center rounded-sm bg-accent text-on-accent">
          <RefreshCw size={12} aria-hidden />
        </span>
        Update ready
        {update.version && (
          <Chip className="ml-auto">
            {update.current} → {update.version}
          </Chip>
        )}
      </div>
      <p aria-live="polite" className="mt-1.5 text-sm text-muted">
        {explanation(restart, recording, isStaging)}
      </p>
      <div className="mt-2.5 flex items-center gap-1">
        {recording ? (
          <span className="flex h-6 items-center px-1 text-sm text-faint">Restart after meeting</span>
        ) : (
          <MenuControl disabled={isBusy} onSelect={startRestart}>
            {/* This doesn't use `busy`, which disables the button: it would lose the focus, and then the arrow keys stop working. */}
            <Button
              variant="primary"
              size="sm"
              icon={isBusy && <Spinner size={12} />}
              className="data-disabled:opacity-60"
            >
              {restart === 'queued'
                ? 'Restarting soon…'
                : isBusy
                  ? 'Restarting…'
                  : isStaging
                    ? 'Restart when ready'
                    : 'Restart now'}
            </Button>
          </MenuControl>
        )}
        <MenuControl onSelect={() => void ombrel.tools.openWeb(update.notesUrl || '/download')}>
          <Button variant="quiet" size="sm">
            What's new
          </Button>
        </MenuControl>
      </div>
    </div>
  )
}

function explanation(restart: Restart, recording: boolean, isStaging: boolean): string {
  if (restart === 'failed') return "Couldn't restart — quit and reopen Ombrel to finish."
  if (restart === 'queued') return 'Unpacking the update — Ombrel restarts by itself in a moment.'
  if (restart === 'deferred') return 'Ombrel is still finishing something — try again in a moment.'
  if (recording) return "You're in a meeting — restart when it's done."
  if (isStaging) return 'Unpacking the update — a minute at most, then restart.'
  return 'Takes a few seconds — your agents reconnect automatically.'
}

function useRestart() {
  const [restart, setRestart] = useState<Restart>('none')

  useEffect(() => {
    if (restart !== 'quitting') return
    const timer = setTimeout(() => setRestart('failed'), QUIT_MS)
    return () => clearTimeout(timer)
  }, [restart])

  async function start() {
    setRestart('asking')
    const answer = await ombrel.update.relaunch().catch(() => null)
    const outcomes = {
      staging: 'queued',
      deferred: 'deferred',
      quitting: 'quitting',
      'not-ready': 'none',
    } as const
    setRestart(outcomes[answer?.status ?? 'not-ready'])
  }
  return [restart, start] as const
}
