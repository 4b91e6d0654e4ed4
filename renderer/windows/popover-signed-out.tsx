import { Agreement } from '../sign-in/agreement.tsx'
import { FAILED } from '../sign-in/refusal.ts'
import { useSignIn } from '../sign-in/use-sign-in.ts'
import { Button } from '../ui/button.tsx'
import { LinkButton } from '../ui/link-button.tsx'
import { Logo } from '../ui/logo.tsx'
import { checkSignIn, usePopover } from './popover-state.ts'

export function PopoverSignedOut() {
  const problem = usePopover((popover) => popover.problem)
  const { signIn, isBusy, refusal } = useSignIn(checkSignIn)

  return (
    <main className="flex h-full flex-col items-center justify-center bg-surface px-7 text-center">
      <span className="grid size-13 place-items-center rounded-lg border border-line bg-card shadow-card">
        <Logo size={28} />
      </span>
      <h1 className="mt-3.5 text-lg font-semibold text-ink">Sign in to Ombrel</h1>
      <p className="mt-0.5 text-muted">Connect your account to start meeting notes.</p>
      <Button
        variant="primary"
        size="lg"
        disabled={isBusy || problem !== null}
        onClick={signIn}
        className="mt-4 w-full"
      >
        Sign in with browser
      </Button>
      {isBusy && (
        <p className="mt-2 text-sm text-muted">
          <LinkButton onClick={signIn}>No browser tab, or closed it? Try again</LinkButton>
        </p>
      )}
      <p className="mt-3 text-xs text-balance text-faint">
        <Agreement />
      </p>
      <p role="status" className={`mt-3 text-balance ${refusal === FAILED ? 'text-accent' : 'text-muted'}`}>
        {statusText(isBusy, refusal, problem)}
      </p>
    </main>
  )
}

function statusText(isBusy: boolean, refusal: string | null, problem: string | null): string {
  if (isBusy) return 'Opening your browser…'
  return refusal ?? problem ?? 'Google, GitHub, or email — pick in the browser'
}
