// The suggested answers below a reply of the assistant. A click on one sends it as the user's next message. If its text begins
// with an action in brackets, such as "[act_ok:…] Go ahead", the click does that action instead.

import { useState } from 'react'
import { showSettings } from '../app/show-settings.ts'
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

const ACTION = /^\[([a-z_]+)(?::([\p{L}\p{N}_:.-]+))?\]\s*(\S.*)$/iu

function readChip(text: string): Chip {
  const [, action, argument, label] = ACTION.exec(text) ?? []
  return label ? { label, action: action!.toLowerCase(), argument } : { label: text }
}

/** Tool servers that the user has added have their own place in the settings. */
const leadsToServers = ({ argument = '' }: Chip) => argument.startsWith('mcp:')

/** Google Workspace can't be set up from here yet. */
function isForGoogle({ action, argument = '' }: Chip): boolean {
  if (action === 'connect') return /^(?:gws|gmail|google-.*)$/.test(argument)
  return action === 'setup' || action === 'reconnect'
}

/** Reads the suggested answers, and leaves out those whose action can't be done yet. */
export function offeredChips(texts: readonly string[]): Chip[] {
  return texts.map(readChip).filter((chip) => !isForGoogle(chip))
}

/** Buttons with these actions are less prominent, because they change nothing. */
const QUIET_ACTIONS = ['act_no', 'loop_later', 'loop_drop']

export function Chips({ chips }: { chips: Chip[] }) {
  // Only one of the buttons can be used. The assistant then reports the result in the chat.
  const [isAnswered, setAnswered] = useState(false)

  async function answer(chip: Chip) {
    const { label, action, argument } = chip
    if (!action) return send({ text: label })
    if (action === 'connect' && leadsToServers(chip)) return showSettings('settings-servers')
    if (action === 'connect') return useApp.getState().setToolsOpen(true, { connect: argument })
    setAnswered(true)
    try {
      const { ok, note } = await ombrel.google.action(action, argument)
      if (note) await send({ text: note })
      else setAnswered(ok)
    } catch (error) {
      setAnswered(false)
      showFailure(error, "That didn't work — try once more.")
    }
  }

  return (
    <div className="mt-3 flex flex-wrap gap-1.5">
      {chips.map((chip) => (
        <Button
          key={chip.label}
          variant={chip.action && !QUIET_ACTIONS.includes(chip.action) ? 'primary' : 'secondary'}
          disabled={isAnswered}
          onClick={() => void answer(chip)}
        >
          {chip.label}
        </Button>
      ))}
    </div>
  )
}
