/*
 * Draws a button that has the agents looked up anew and stays busy until that has ended. The new
 * list doesn't come back to this component: `checkAgentsAgain` puts it into the shared store, from
 * which the screens read it.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'
import { Button } from '../ui/button.tsx'
import { checkAgentsAgain } from './known-agents.ts'

const CHECK = { en: 'Check again', zh: '重新检测' }
const CHECKING = { en: 'Checking…', zh: '检测中…' }

/** Searches for the agents again, since the user may have installed one or signed it in. */
export function CheckAgain({ language }: { language: InterfaceLanguage }) {
  const [isChecking, setChecking] = useState(false)

  async function check() {
    setChecking(true)
    // A failed request doesn't throw here, so the busy state ends in that case too.
    await checkAgentsAgain()
    setChecking(false)
  }

  return (
    <Button
      size="sm"
      busy={isChecking}
      icon={<RefreshCw size={12} aria-hidden />}
      onClick={() => void check()}
    >
      {isChecking ? textIn(language, CHECKING) : textIn(language, CHECK)}
    </Button>
  )
}
