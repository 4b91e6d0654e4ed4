/*
 * Draws the popover for a user who isn't signed in, who can sign in through the browser or record
 * right away. The sign-in runs through `useSignIn`, while recording and its errors come from the
 * popover store. Both share one status line at the bottom.
 */
import { Agreement } from '../sign-in/agreement.tsx'
import { useSignIn } from '../sign-in/use-sign-in.ts'
import { WhoseWork } from '../sign-in/whose-work.tsx'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { Logo } from '../ui/logo.tsx'
import { checkSignIn, startNow, usePopover } from './popover-state.ts'

const TEXTS = {
  en: {
    title: 'Sign in to Ombrel',
    line: 'You can record now, and get the summary once you have signed in.',
    start: 'Start meeting notes',
    starting: 'Starting…',
    signIn: 'Sign in with browser',
    again: 'No browser tab, or closed it? Try again',
    ways: 'Google, GitHub, or email — pick in the browser',
    browser: 'Opening your browser…',
  },
  zh: {
    title: '登录 Ombrel',
    line: '现在就可以录音，登录后会写好纪要。',
    start: '开始记录会议',
    starting: '正在开始…',
    signIn: '在浏览器中登录',
    again: '没有打开浏览器，或者关掉了？再试一次',
    ways: '支持 Google、GitHub 和邮箱',
    browser: '正在打开浏览器…',
  },
}

export function PopoverSignedOut() {
  const texts = TEXTS[useLanguage()]
  // `problem` disables both main buttons. A sign-in in progress doesn't block recording.
  const { problem, starting, startError } = usePopover()
  const { signIn, isBusy, refusal } = useSignIn(checkSignIn)

  // While a sign-in is running its button is disabled, so the link below calls `signIn` again for
  // a user who has lost the tab. The status line shows the first text it finds: the running
  // sign-in, its refusal, `startError`, `problem`, and otherwise the ways to sign in. If
  // `startError` and `problem` are both set, the user reads `startError`.
  return (
    <main className="flex h-full flex-col items-center justify-center bg-surface px-7 text-center">
      <span className="grid size-13 place-items-center rounded-lg border border-line bg-card shadow-card">
        <Logo size={28} />
      </span>
      <h1 className="mt-3.5 text-lg font-semibold text-ink">{texts.title}</h1>
      <p className="mt-0.5 text-muted">{texts.line}</p>
      <Button
        variant="primary"
        size="lg"
        disabled={isBusy || problem !== null}
        onClick={signIn}
        className="mt-4 w-full"
      >
        {texts.signIn}
      </Button>
      <Button busy={starting} disabled={problem !== null} onClick={startNow} className="mt-2 w-full">
        {starting ? texts.starting : texts.start}
      </Button>
      {isBusy && (
        <p className="mt-2 text-sm text-muted">
          <LinkButton onClick={signIn}>{texts.again}</LinkButton>
        </p>
      )}
      <p className="mt-3 text-xs text-balance text-faint">
        <WhoseWork />
      </p>
      <p className="mt-2 text-xs text-balance text-faint">
        <Agreement />
      </p>
      <p role="status" className={`mt-3 text-balance ${refusal?.isFault ? 'text-accent' : 'text-muted'}`}>
        {isBusy ? texts.browser : (refusal?.text ?? startError ?? problem ?? texts.ways)}
      </p>
    </main>
  )
}
