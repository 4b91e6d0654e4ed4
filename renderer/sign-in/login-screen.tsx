/*
 * Draws the screen for signing in and keeps its one status line in step with what is going on.
 * `useSignIn` supplies the attempt and its outcome, `useServiceProblem` tells whether the service
 * can be reached, and `useServiceRestart` supplies the button for when it can't. While there is a
 * problem, the screen keeps refreshing the connection, and the sign-in button stays disabled until
 * the problem is gone.
 */
import { Mail } from 'lucide-react'
import { useEffect } from 'react'
import { useServiceProblem } from '../app/service-problem.ts'
import { useApp } from '../app/store.ts'
import { useServiceRestart } from '../app/use-service-restart.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { THIS_MAC } from '../ui/machine.ts'
import { Agreement } from './agreement.tsx'
import { GitHubMark, GoogleMark } from './provider-marks.tsx'
import { useSignIn } from './use-sign-in.ts'
import { WhoseWork } from './whose-work.tsx'

/**
 * In milliseconds, so an unreachable service is tried again every two seconds.
 */
const SERVICE_POLL_MS = 2000

/**
 * The English `accounts` ends with a space because the text of `WhoseWork` follows in the same
 * paragraph; Chinese needs none. `hello` likewise runs straight into the name.
 */
const TEXTS = {
  en: {
    hello: "Hi, I'm ",
    promise: "Sign in and I'll keep your meetings, promises, and tools in one memory.",
    signIn: 'Sign in with browser',
    ways: 'Google, GitHub, or email — pick in the browser; you return here signed in.',
    browser: 'Opening your browser to sign in… finish there and come back.',
    settling: 'Signed in — getting your workspace ready, a few seconds…',
    again: 'No browser tab, or closed it? Try again',
    accounts: `Each Ombrel account you sign into on ${THIS_MAC.en} keeps its own meetings and notes. `,
  },
  zh: {
    hello: '你好，我是 ',
    promise: '登录后，我会把你的会议、承诺和工具都记在一起。',
    signIn: '在浏览器中登录',
    ways: '支持 Google、GitHub 和邮箱，登录后会回到这里。',
    browser: '正在打开浏览器登录…在那里完成后回到这里。',
    settling: '已登录——正在准备你的空间，只要几秒…',
    again: '没有打开浏览器，或者关掉了？再试一次',
    accounts: `在${THIS_MAC.zh}上登录的每个 Ombrel 账号都有自己的会议和笔记。`,
  },
}

export function LoginScreen() {
  const texts = TEXTS[useLanguage()]
  const problem = useServiceProblem()
  const isReachable = problem === null
  const refreshConnection = useApp((app) => app.refreshConnection)
  // The connection is also refreshed after each attempt that doesn't relaunch the app, even one
  // that a newer attempt has replaced.
  const { signIn, isBusy, phase, refusal } = useSignIn(refreshConnection)
  const service = useServiceRestart()

  // Polls only while there is a problem. When `isReachable` turns true or the screen goes away,
  // the cleanup ends the timer, so no two timers run side by side.
  useEffect(() => {
    if (isReachable) return
    const timer = setInterval(() => void refreshConnection(), SERVICE_POLL_MS)
    return () => clearInterval(timer)
  }, [isReachable, refreshConnection])

  // Picks one text by priority: a running attempt hides everything else, then comes the last
  // refusal, then the service problem, then the hint about the ways to sign in. If a sign-in was
  // refused and the service is also down, the user reads the refusal.
  function statusText(): string {
    // `done` still shows the settling text, because `isBusy` stays true when the app relaunches
    // for the new account. Any other phase, null included, shows the browser text.
    if (isBusy) return phase === 'settling' || phase === 'done' ? texts.settling : texts.browser
    return refusal?.text ?? problem ?? texts.ways
  }

  // The main button is disabled during an attempt, so the "again" link is what starts a
  // replacement. It shows only in the `browser` phase and thus disappears once the account is
  // settling. The restart button needs an unreachable service and no running attempt, so the two
  // don't appear together.
  return (
    <div className="drag-region h-full overflow-y-auto bg-canvas">
      <main className="mx-auto flex min-h-full max-w-110 flex-col items-center justify-center px-6 py-12 text-center">
        <BotAvatar size={58} />
        <h1 className="mt-6 text-3xl font-semibold text-ink">
          {texts.hello}
          <span className="text-accent">Om</span>brel
        </h1>
        <p className="mt-2 text-read text-balance text-muted">{texts.promise}</p>

        <div className="mt-8 flex w-65 flex-col items-center gap-3.5">
          <Button
            variant="primary"
            size="lg"
            className="w-full"
            disabled={isBusy || !isReachable}
            onClick={signIn}
          >
            {texts.signIn}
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
            className={classes('text-balance', refusal?.isFault ? 'text-accent' : 'text-muted')}
          >
            {statusText()}
          </p>
          {isBusy && phase === 'browser' && <LinkButton onClick={signIn}>{texts.again}</LinkButton>}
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
          {texts.accounts}
          <WhoseWork />
        </p>
      </main>
    </div>
  )
}
