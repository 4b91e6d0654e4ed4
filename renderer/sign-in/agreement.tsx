/*
 * Builds the consent sentence under the sign-in button, with links that hand their path to
 * `openWeb`.
 */
import { ombrel } from '../ombrel.ts'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'

/** Says to what the user agrees by signing in. */
export function Agreement() {
  const language = useLanguage()
  const link = (path: string, label: string) => (
    <LinkButton onClick={() => void ombrel.tools.openWeb(path)}>{label}</LinkButton>
  )
  // Each language has its own sentence, since the links stand at different places in it.
  if (language === 'zh') {
    return (
      <>
        继续即表示你同意 Ombrel 的{link('/terms', '服务条款')}和{link('/privacy', '隐私政策')}。
      </>
    )
  }
  return (
    <>
      By continuing, you agree to Ombrel's {link('/terms', 'Terms')} and {link('/privacy', 'Privacy Policy')}.
    </>
  )
}
