// Answers that one tap gives. Most are sent as the user's next message; those that begin with an action in brackets act.

import { useState } from 'react'
import { hasDialog } from '../app/built-screens.ts'
import { useApp } from '../app/store.ts'
import { showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { send } from './composer/send-draft.ts'

interface Chip {
  label: string
  action?: string
  argument?: string
}

const ACTION = /^\[([a-z_]+)(?::([\w:.-]+))?\]\s*(\S.*)$/i

function readChip(text: string): Chip {
  const [, action, argument, label] = ACTION.exec(text) ?? []
  return label ? { label, action: action!.toLowerCase(), argument } : { label: text }
}

/** Those that lead somewhere. */
export function offeredChips(texts: readonly string[]): Chip[] {
  return texts.map(readChip).filter(({ action }) => {
    if (action === 'connect') return hasDialog('tools')
    // Google Workspace can't be set up from here yet.
    return action !== 'setup' && action !== 'reconnect'
  })
}

/** They leave everything as it is. */
const QUIET_ACTIONS = ['act_no', 'loop_later', 'loop_drop']

export function Chips({ chips }: { chips: Chip[] }) {
  const [isActing, setActing] = useState(false)

  async function act({ label, action, argument }: Chip) {
    if (!action) return send({ text: label })
    if (action === 'connect') return useApp.getState().setToolsOpen(true, { connect: argument })
    setActing(true)
    try {
      const { note } = await ombrel.google.action(action, argument)
      await send({ text: note })
    } catch (error) {
      showFailure(error, "That didn't work — try once more.")
    }
    setActing(false)
  }

  return (
    <div className="mt-3 flex flex-wrap gap-1.5">
      {chips.map((chip) => (
        <Button
          key={chip.label}
          variant={chip.action && !QUIET_ACTIONS.includes(chip.action) ? 'primary' : 'secondary'}
          disabled={isActing}
          onClick={() => void act(chip)}
        >
          {chip.label}
        </Button>
      ))}
    </div>
  )
}
