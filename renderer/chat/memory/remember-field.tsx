/*
 * Draws the field and button with which the user saves a sentence straight to memory. Text and
 * saving state live in `useSentence`, not in the component, and both Enter and the button call
 * `rememberSentence`. The hint below doubles as the progress line.
 */
import { Check } from 'lucide-react'
import type { Ref } from 'react'
import { counted } from '../../../src/shared/counts.ts'
import { useAdding } from '../../knowledge/add/adding.ts'
import { TextField } from '../../ui/fields/field.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { rememberSentence, useSentence } from './remember.ts'

const TEXTS = {
  en: {
    placeholder: 'Tell Ombrel something to remember…',
    remember: 'Remember',
    saving: 'Saving…',
    hint: 'Saved straight to memory, no chat turn.',
    adding: (count: number) => `Adding ${counted(count, 'file')}…`,
  },
  zh: {
    placeholder: '告诉 Ombrel 一件要记住的事…',
    remember: '记住',
    saving: '记录中…',
    hint: '直接存进记忆，不走聊天。',
    adding: (count: number) => `正在导入 ${count} 份文件…`,
  },
}

export function RememberField({ ref }: { ref: Ref<HTMLInputElement> }) {
  const { text, isSaving } = useSentence()
  const texts = TEXTS[useLanguage()]
  // Selects the number of names, so the field renders again only when the count changes.
  const adding = useAdding(({ names }) => names.length)
  // Saving the sentence takes precedence over a running import; with neither, null lets the usual
  // hint through.
  const running = isSaving ? texts.saving : adding > 0 ? texts.adding(adding) : null
  // While saving, the input is read-only and not disabled, so it keeps the focus. Enter needs no
  // check here, since `rememberSentence` ignores blank text and a second call.
  return (
    <div className="flex items-start gap-1.5">
      <TextField
        ref={ref}
        hideLabel
        label={texts.placeholder}
        placeholder={texts.placeholder}
        hint={<span role="status">{running ?? texts.hint}</span>}
        value={text}
        readOnly={isSaving}
        onChange={(event) => useSentence.setState({ text: event.target.value })}
        onKeyDown={(event) => event.key === 'Enter' && void rememberSentence()}
        className="flex-1"
      />
      <IconButton
        label={texts.remember}
        icon={<Check size={16} />}
        disabled={!text.trim() || isSaving}
        onClick={() => void rememberSentence()}
      />
    </div>
  )
}
