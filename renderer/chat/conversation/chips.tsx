// The suggested answers below a reply of the assistant. A click on one sends it as the user's next message. If its text begins
// with an action in brackets, such as "[act_ok:…] Go ahead", the click does that action instead.

import { useState } from 'react'
import { showSettings } from '../../app/show-settings.ts'
import { useApp } from '../../app/store.ts'
import { showFailure } from '../../app/toast.tsx'
import { setUpGoogle } from '../../google/set-up-google.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { languageNow } from '../../ui/language.ts'
import { messageField } from '../composer/insert-mention.ts'
import { send } from '../composer/send-draft.ts'

interface Chip {
  label: string
  action?: string
  argument?: string
}

const ACTION =
  /^\[(act_yes|act_ok|act_no|act_page|loop_[a-z]+|connect|setup|reconnect)(?::([\p{L}\p{N}_:.-]+))?\]\s*(\S.*)$/iu

/** Reads a suggested answer. A model may write any words in brackets, but only these actions may be offered in the chat. */
export function readChip(text: string): Chip {
  const [, action, argument, label] = ACTION.exec(text) ?? []
  return label ? { label, action: action!.toLowerCase(), argument } : { label: text }
}

/** What can be connected without the dialog of tools: tool servers in the settings, and Google in the chat. */
function connect(tool = ''): void {
  if (tool.startsWith('mcp:')) showSettings('settings-servers')
  else if (/^(?:gws|gmail|google-.*)$/.test(tool)) void setUpGoogle(tool === 'gmail' ? 'gmail' : undefined)
  else useApp.getState().setToolsOpen(true, { connect: tool })
}

const FAILED = { en: "That didn't work — try once more.", zh: '没成功，再试一次。' }

/** Buttons with these actions are less prominent, because they change nothing. */
const isQuiet = ({ action = '', argument }: Chip) =>
  ['', 'act_no', 'loop_later', 'loop_drop'].includes(action) || (action === 'setup' && argument === 'stop')

interface ChipsProps {
  chips: Chip[]
  /** The `ts` of the message that was answered with these chips. */
  answers?: number | null
  /** Called once one of the actions was carried out. */
  onAnswered: () => void
}

export function Chips({ chips, answers, onAnswered }: ChipsProps) {
  // Only one of the buttons can be used. The assistant then reports the result in the chat.
  const [isAnswered, setAnswered] = useState(false)

  async function answer({ label, action, argument }: Chip) {
    if (!action) return send({ text: label }, { repeats: answers ?? undefined })
    if (action === 'connect') return connect(argument)
    setAnswered(true)
    try {
      const { ok, note } = await ombrel.google.action(action, argument)
      if (note) return await send({ text: note })
      if (!ok) return setAnswered(false)
      onAnswered()
      // The buttons are gone now. The field has the focus as after a message.
      messageField.current?.focus()
    } catch (error) {
      setAnswered(false)
      showFailure(error, FAILED[languageNow()])
    }
  }

  return (
    <div className="mt-3 flex flex-wrap gap-1.5">
      {chips.map((chip) => (
        <Button
          key={chip.label}
          variant={isQuiet(chip) ? 'secondary' : 'primary'}
          disabled={isAnswered}
          onClick={() => void answer(chip)}
          // A click agrees to the whole text, so none of it may be cut off.
          className="h-auto! min-h-7.5 py-1 text-left [&>span]:whitespace-normal"
        >
          {chip.label}
        </Button>
      ))}
    </div>
  )
}
