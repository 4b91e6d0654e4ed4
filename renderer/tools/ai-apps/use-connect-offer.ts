import { useEffect, useState } from 'react'
import type { WiredApp } from '../../../src/shared/contract/agents.ts'
import { askLater } from '../../app/late-answers.ts'
import { readFlag, writeFlag } from '../../app/remembered.ts'
import { ombrel } from '../../ombrel.ts'
import { TEXT_FIELD } from '../../ui/behaviour/text-field.ts'

const PROMPTED = 'ombrel.mcpConnectPrompted'
const WAIT_MS = 4000

/**
 * Offers once, soon after the onboarding, to connect the AI applications on this machine to Ombrel's memory. `agents` contains them
 * while the offer should be shown. It has to wait while `mayAsk` is false, and looks at the applications again after that, since the
 * user may have connected some meanwhile.
 */
export function useConnectOffer(mayAsk: boolean) {
  const [agents, setAgents] = useState<WiredApp[] | null>(null)

  useEffect(() => {
    // If the storage can't be read, the offer counts as made. Otherwise it would come back at every start.
    if (!mayAsk || readFlag(PROMPTED, true)) return
    let stop = () => {}
    const askSoon = () => {
      stop = askLater(WAIT_MS, ombrel.agents.list, (found) => {
        // The next Enter of somebody who is typing would accept the offer.
        if (document.activeElement?.matches(TEXT_FIELD)) askSoon()
        else if (found.some(isOffered)) setAgents(found)
        else markOffered()
      })
    }
    askSoon()
    return () => {
      stop()
      setAgents(null)
    }
  }, [mayAsk])

  return { agents, closeOffer: () => setAgents(null) }
}

/** Whether an application can be connected, and the user hasn't disconnected it. */
export function isOffered({ installed, connected, disconnected }: WiredApp): boolean {
  return installed && !connected && !disconnected
}

/** The offer is not made again after this. */
export const markOffered = () => writeFlag(PROMPTED, true)
