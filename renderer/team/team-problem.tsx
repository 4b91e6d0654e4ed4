import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { refreshTeam } from './change-team.ts'

const TRY_AGAIN = { en: 'Try again', zh: '重试' }

/** Says why the team could not be loaded, and lets the user try again. */
export function TeamProblem({ problem }: { problem: string }) {
  const language = useLanguage()
  return (
    <p role="alert" className="py-3 text-muted">
      {problem} <LinkButton onClick={() => void refreshTeam()}>{TRY_AGAIN[language]}</LinkButton>
    </p>
  )
}
