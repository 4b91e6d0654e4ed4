import { ombrel } from '../ombrel.ts'
import { LinkButton } from '../ui/link-button.tsx'

/** Says to what the user agrees by signing in. */
export function Agreement() {
  return (
    <>
      By continuing, you agree to Ombrel's{' '}
      <LinkButton onClick={() => void ombrel.tools.openWeb('/terms')}>Terms</LinkButton> and{' '}
      <LinkButton onClick={() => void ombrel.tools.openWeb('/privacy')}>Privacy Policy</LinkButton>.
    </>
  )
}
