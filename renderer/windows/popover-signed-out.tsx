import { Agreement } from '../sign-in/agreement.tsx'
import { useSignIn } from '../sign-in/use-sign-in.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { Logo } from '../ui/logo.tsx'
import { checkSignIn, usePopover } from './popover-state.ts'

const TEXTS = {
  en: {
    title: 'Sign in to Ombrel',
    line: 'Connect your account to start meeting notes.',
    signIn: 'Sign in with browser',
    again: 'No browser tab, or closed it? Try again',
    ways: 'Google, GitHub, or email — pick in the browser',
    browser: 'Opening your browser…',
  },
  zh: {
    title: '登录 Ombrel',
    line: '登录账号后，就可以开始记录会议。',
    signIn: '在浏览器中登录',
    again: '没有打开浏览器，或者关掉了？再试一次',
    ways: '支持 Google、GitHub 和邮箱',
    browser: '正在打开浏览器…',
  },
}

export function PopoverSignedOut() {
  const texts = TEXTS[useLanguage()]
  const problem = usePopover((popover) => popover.problem)
  const { signIn, isBusy, refusal } = useSignIn(checkSignIn)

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
      {isBusy && (
        <p className="mt-2 text-sm text-muted">
          <LinkButton onClick={signIn}>{texts.again}</LinkButton>
        </p>
      )}
      <p className="mt-3 text-xs text-balance text-faint">
        <Agreement />
      </p>
      <p role="status" className={`mt-3 text-balance ${refusal?.isFault ? 'text-accent' : 'text-muted'}`}>
        {isBusy ? texts.browser : (refusal?.text ?? problem ?? texts.ways)}
      </p>
    </main>
  )
}
