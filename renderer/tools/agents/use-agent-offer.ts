import { useEffect, useState } from 'react'
import type { WiredApp } from '../../../src/shared/contract/ai-apps.ts'
import { hasDialog } from '../../app/built-screens.ts'
import { askLater } from '../../app/late-answers.ts'
import { readFlag, writeFlag } from '../../app/remembered.ts'
import { ombrel } from '../../ombrel.ts'

/** Remembers that the offer was made. The dialog sets this when the user accepts or skips it. */
const PROMPTED = 'ombrel.mcpConnectPrompted'
const WAIT_MS = 4000

/**
 * Offers once, soon after the onboarding, to connect the AI applications on this machine to Ombrel's memory. `agents` contains them
 * while the offer should be shown.
 */
export function useAgentOffer(onboarded: boolean) {
  const [agents, setAgents] = useState<WiredApp[] | null>(null)

  useEffect(() => {
    // If the storage can't be read, the offer counts as made. Otherwise it would come back at every start.
    if (!onboarded || !hasDialog('connectAgents') || readFlag(PROMPTED, true)) return
    return askLater(WAIT_MS, ombrel.agents.list, (found) => {
      if (found.some((agent) => agent.installed && !agent.connected)) setAgents(found)
      else writeFlag(PROMPTED, true)
    })
  }, [onboarded])

  return { agents, closeOffer: () => setAgents(null) }
}
