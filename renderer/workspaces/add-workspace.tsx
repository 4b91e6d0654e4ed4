import { Check } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { LEVELS } from '../../src/shared/contract/workspaces.ts'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { Choice } from '../ui/fields/choice.tsx'
import { TextField } from '../ui/fields/field.tsx'
import { useLanguage } from '../ui/language.ts'
import { addWorkspace, type NewWorkspace, useWorkspaces } from './known-workspaces.ts'
import { LEVEL_TEXTS } from './levels.ts'

const TEXTS = {
  en: {
    title: 'New workspace',
    name: 'Name',
    may: 'What teammates may do here',
    add: 'Add workspace',
    adding: 'Adding…',
    cancel: 'Cancel',
  },
  zh: {
    title: '新建工作区',
    name: '名称',
    may: '队友在这里可以做什么',
    add: '添加工作区',
    adding: '正在添加…',
    cancel: '取消',
  },
}

/** Lets the user choose a folder. Returns null if they choose none. */
export async function pickFolder(): Promise<NewWorkspace | null> {
  const path = await ombrel.workspaces.pickFolder().catch(() => null)
  if (!path) return null
  // A folder that is in the list already keeps its name and its level, unless the user changes them now.
  const known = useWorkspaces.getState().workspaces?.find((workspace) => workspace.path === path)
  if (known) return known
  return { path, name: path.split('/').findLast((part) => part !== '') ?? 'Workspace', level: 'read' }
}

interface AddWorkspaceProps {
  picked: NewWorkspace
  onClose: () => void
}

/** The form for a folder that the user has just chosen. */
export function AddWorkspace({ picked, onClose }: AddWorkspaceProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const levels = LEVEL_TEXTS[language]
  const [name, setName] = useState(picked.name)
  const [level, setLevel] = useState(picked.level)
  const [isBusy, setBusy] = useState(false)

  async function add(event: FormEvent) {
    event.preventDefault()
    setBusy(true)
    const isAdded = await addWorkspace({ path: picked.path, name, level })
    setBusy(false)
    if (isAdded) onClose()
  }

  return (
    <form
      aria-label={texts.title}
      onSubmit={add}
      onKeyDown={(event) => event.key === 'Escape' && !isBusy && onClose()}
      className="flex flex-col gap-4 rounded-lg border border-line bg-card px-5 py-4 shadow-card"
    >
      <div>
        <h2 className="text-lg font-semibold text-ink">{texts.title}</h2>
        <p title={picked.path} className="mt-0.5 truncate font-mono text-sm text-muted">
          {picked.path}
        </p>
      </div>
      <TextField
        label={texts.name}
        value={name}
        autoFocus
        maxLength={60}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
      />
      <div>
        <p className="mb-1.5 text-sm font-medium text-ink">{texts.may}</p>
        <Choice
          look="cards"
          label={texts.may}
          value={level}
          options={LEVELS.map((value) => ({
            value,
            label: levels[value].label,
            about: levels[value].blurb,
          }))}
          onChange={setLevel}
        />
      </div>
      <div className="flex gap-2">
        <Button
          type="submit"
          variant="primary"
          icon={<Check size={14} />}
          busy={isBusy}
          disabled={!name.trim()}
        >
          {isBusy ? texts.adding : texts.add}
        </Button>
        <Button disabled={isBusy} onClick={onClose}>
          {texts.cancel}
        </Button>
      </div>
    </form>
  )
}
