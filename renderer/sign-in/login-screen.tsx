import { Mail } from 'lucide-react'
import { useEffect } from 'react'
import type { SignInPhase } from '../../src/shared/contract/account.ts'
import { serviceProblem } from '../../src/shared/service-state.ts'
import { useApp } from '../app/store.ts'
import { useServiceRestart } from '../app/use-service-restart.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { Agreement } from './agreement.tsx'
import { GitHubMark, GoogleMark } from './provider-marks.tsx'
import { FAILED } from './refusal.ts'
import { useSignIn } from './use-sign-in.ts'

const SERVICE_POLL_MS = 2000

export function LoginScreen() {
  const problem = useApp((app) => serviceProblem(app.localService))
  const isReachable = problem === null
  const refreshConnection = useApp((app) => app.refreshConnection)
  const { signIn, isBusy, phase, refusal } = useSignIn(refreshConnection)
  const service = useServiceRestart()

  useEffect(() => {
    if (isReachable) return
    const timer = setInterval(() => void refreshConnection(), SERVICE_POLL_MS)
    return () => clearInterval(timer)
  }, [isReachable, refreshConnection])

  return (
    <div className="drag-region h-full overflow-y-auto bg-canvas">
      <main className="mx-auto flex min-h-full max-w-110 flex-col items-center justify-center px-6 py-12 text-center">
        <BotAvatar size={58} />
        <h1 className="mt-6 text-3xl font-semibold text-ink">
          Hi, I'm <span className="text-accent">Om</span>brel
        </h1>
        <p className="mt-2 text-read text-balance text-muted">
          Sign in and I'll keep your meetings, promises, and tools in one memory.
        </p>

        <div className="mt-8 flex w-65 flex-col items-center gap-3.5">
          <Button
            variant="primary"
            size="lg"
            className="w-full"
            disabled={isBusy || !isReachable}
            onClick={signIn}
          >
            Sign in with browser
          </Button>
          <div className="flex items-center gap-4 text-muted">
            <GoogleMark size={14} />
            <GitHubMark size={14} />
            <Mail size={14} aria-hidden />
          </div>
        </div>

        <p className="mt-5 text-sm text-muted">
          <Agreement />
        </p>
        {/* The height fits the longest content, so that buttons don't move when the text changes. */}
        <div className="mt-6 flex min-h-20 flex-col items-center gap-3">
          <p
            role="status"
            className={classes('text-balance', refusal === FAILED ? 'text-accent' : 'text-muted')}
          >
            {statusText(isBusy, phase, refusal, problem)}
          </p>
          {isBusy && phase === 'browser' && (
            <LinkButton onClick={signIn}>No browser tab, or closed it? Try again</LinkButton>
          )}
          {!isReachable && !isBusy && (
            <>
              <Button busy={service.isRestarting} onClick={service.restart}>
                {service.label}
              </Button>
              {service.failure && (
                <p role="status" className="text-balance text-accent">
                  {service.failure}
                </p>
              )}
            </>
          )}
        </div>

        <p className="mt-5 max-w-90 text-xs text-balance text-faint">
          Each Ombrel account you sign into on this Mac keeps its own meetings and notes. The first account to
          sign in takes over anything recorded here before signing in.
        </p>
      </main>
    </div>
  )
}

function statusText(
  isBusy: boolean,
  phase: SignInPhase | null,
  refusal: string | null,
  problem: string | null,
) {
  if (isBusy && (phase === 'settling' || phase === 'done'))
    return 'Signed in — getting your workspace ready, a few seconds…'
  if (isBusy) return 'Opening your browser to sign in… finish there and come back.'
  return refusal ?? problem ?? 'Google, GitHub, or email — pick in the browser; you return here signed in.'
}
