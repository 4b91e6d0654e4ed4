// Helps the user to install an agent, to sign it in or to update it. Ombrel runs none of these commands itself.

import { Copy, ExternalLink, SquareTerminal } from 'lucide-react'
import { AGENT_PROFILES, type AgentCondition, type AgentId } from '../../src/shared/agent-profiles.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { copyText } from '../app/copy-text.ts'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'

/**
 * Both languages need the same keys: `AgentSetup` looks up a button's text with the label that
 * `nextStep` returns, so a new label needs a text in `en` and in `zh`.
 */
const TEXTS = {
  en: {
    install: 'Copy install command',
    login: 'Copy sign-in command',
    update: 'Copy update command',
    reinstall: 'Copy reinstall command',
    needs: 'Needs: ',
    copied: 'Copied — paste it into Terminal and press Enter',
    terminal: 'Open Terminal',
    guide: 'Guide',
    afterwards: (login: string) => `Then run ${login} once, sign in, and come back to Check again.`,
  },
  zh: {
    install: '复制安装命令',
    login: '复制登录命令',
    update: '复制更新命令',
    reinstall: '复制重装命令',
    needs: '需要：',
    copied: '已复制，粘贴到终端里回车',
    terminal: '打开终端',
    guide: '安装说明',
    afterwards: (login: string) => `装好后在终端里跑一次 ${login}，登录完回来点「重新检测」。`,
  },
}

/**
 * The command goes to the clipboard and into the button's tooltip unchanged, so the user can read
 * what they are about to paste.
 */
interface Step {
  command: string
  label: 'install' | 'login' | 'update' | 'reinstall'
}

/**
 * Picks the one command that brings the agent forward, or null if no command would help. For
 * example, `missing` gives the install command from the profile, and `needs_login` gives its
 * sign-in command.
 */
function nextStep(id: AgentId, { state, why }: AgentCondition): Step | null {
  const { install, login } = AGENT_PROFILES[id]
  if (state === 'missing') return { command: install, label: 'install' }
  if (state === 'needs_login') return { command: login, label: 'login' }
  // From here on only `unsupported` is left. States such as `ready` and `quota` end here without a
  // step.
  if (state !== 'unsupported') return null
  // A program that doesn't run can't update itself either.
  const updatesItself = id === 'claude' && why !== 'broken'
  // Claude with a program that runs gets `claude update`. Claude with the reason `broken`, or
  // another agent that is unsupported, gets its install command again, labelled as a reinstall.
  return updatesItself
    ? { command: 'claude update', label: 'update' }
    : { command: install, label: 'reinstall' }
}

interface AgentSetupProps {
  id: AgentId
  condition: AgentCondition
  language: InterfaceLanguage
}

/** Shows nothing for an agent that is ready, or out of quota. */
export function AgentSetup({ id, condition, language }: AgentSetupProps) {
  // This comes first because the rest of the component relies on a step being there.
  const step = nextStep(id, condition)
  if (!step) return null
  const { name, needs, login, mention } = AGENT_PROFILES[id]
  const texts = TEXTS[language]
  // A first installation also shows the requirements, the guide and the sentence about signing in.
  // A reinstall copies the same command but shows none of these.
  const isMissing = condition.state === 'missing'

  return (
    <div className="flex flex-col gap-1.5 text-sm text-muted">
      {isMissing && <p>{texts.needs + needs[language]}</p>}
      <div className="flex flex-wrap gap-1.5">
        <Button
          size="sm"
          title={step.command}
          aria-label={`${texts[step.label]} · ${name}`}
          icon={<Copy size={12} aria-hidden />}
          onClick={() => void copyText(step.command, texts.copied)}
        >
          {texts[step.label]}
        </Button>
        <Button
          size="sm"
          variant="quiet"
          icon={<SquareTerminal size={12} aria-hidden />}
          onClick={() => void ombrel.bot.openTerminal().catch(() => {})}
        >
          {texts.terminal}
        </Button>
        {isMissing && (
          <Button
            size="sm"
            variant="quiet"
            aria-label={`${texts.guide} · ${name}`}
            icon={<ExternalLink size={12} aria-hidden />}
            onClick={() => void ombrel.tools.openWeb(`/guides/agents#${mention}`).catch(() => {})}
          >
            {texts.guide}
          </Button>
        )}
      </div>
      {isMissing && <p className="text-pretty">{texts.afterwards(login)}</p>}
    </div>
  )
}
