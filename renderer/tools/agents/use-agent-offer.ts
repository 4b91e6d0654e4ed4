import { useEffect, useState } from 'react'
import type { WiredApp } from '../../../src/shared/contract/ai-apps.ts'
import { hasDialog } from '../../app/built-screens.ts'
import { askLater } from '../../app/late-answers.ts'
import { readFlag, writeFlag } from '../../app/remembered.ts'
import { ombrel } from '../../ombrel.ts'

// The dialog sets it too, when the user connects the applications or skips the offer.
const PROMPTED = 'ombrel.mcpConnectPrompted'
const WAIT_MS = 4000

/** The AI applications of this machine, when it is time to offer them Ombrel's memory: once, soon after the onboarding. */
export function useAgentOffer(onboarded: boolean) {
  const [agents, setAgents] = useState<WiredApp[] | null>(null)

  useEffect(() => {
    // A storage that can't be read would otherwise bring the offer back at every start.
    if (!onboarded || !hasDialog('connectAgents') || readFlag(PROMPTED, true)) return
    return askLater(WAIT_MS, ombrel.agents.list, (found) => {
      if (found.some((agent) => agent.installed && !agent.connected)) setAgents(found)
      else writeFlag(PROMPTED, true)
    })
  }, [onboarded])

  return { agents, closeOffer: () => setAgents(null) }
}
