/*
 * Turns a folder that the user picks into a workspace. pickFolder puts a draft with path, name and
 * level into usePicked, the form writes each change back there, and addWorkspace sends the result
 * to the core. The draft is emptied after a successful add, by Cancel or by Escape. It lives
 * outside the component, so it outlasts the form, while the busy flag does not.
 */
import { Check } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { create } from 'zustand'
import { LEVELS } from '../../src/shared/contract/workspaces.ts'
import { keepTyped } from '../app/account-drafts.ts'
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

/** The folder that the user has chosen, as the form shows it. It is still there when they come back to the screen. */
export const usePicked = create<{ picked: NewWorkspace | null }>(() => ({ picked: null }))
keepTyped('ombrel.workspaces.adding', usePicked, ({ picked }) => picked && { picked })

const close = () => usePicked.setState({ picked: null })

/** Lets the user choose a folder, and opens the form for it. */
export async function pickFolder(): Promise<void> {
  // A request that fails counts as no choice, and a draft that is already open stays as it was.
  const path = await ombrel.workspaces.pickFolder().catch(() => null)
  if (!path) return
  // A folder that is in the list already keeps its name and its level, unless the user changes them now.
  const known = useWorkspaces.getState().workspaces?.find((workspace) => workspace.path === path)
  // Takes the last part that is not empty, so a slash at the end does no harm: "/work/app/" gives
  // "app". For "/" no part is left, and the name becomes "Workspace".
  const folder = path.split('/').findLast((part) => part !== '') ?? 'Workspace'
  // A new folder begins with the level "read". The same happens to a listed folder while the list
  // has not been loaded yet, since it cannot be found then.
  const { name = folder, level = 'read' }: Partial<NewWorkspace> = known ?? {}
  usePicked.setState({ picked: { path, name, level } })
}

/** The form for a folder that the user has chosen. */
export function AddWorkspace({ picked }: { picked: NewWorkspace }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const levels = LEVEL_TEXTS[language]
  const { path, name, level } = picked
  // The fields show the picked prop, so a change becomes visible only when the store's new draft
  // comes back down through it.
  const change = (part: Partial<NewWorkspace>) => usePicked.setState({ picked: { ...picked, ...part } })
  const [isBusy, setBusy] = useState(false)

  async function add(event: FormEvent) {
    event.preventDefault()
    setBusy(true)
    // addWorkspace does not throw for a refusal: it shows the failure itself and returns false.
    // The form then stays open with what was typed, ready for another try.
    const isAdded = await addWorkspace(picked)
    setBusy(false)
    if (isAdded) close()
  }

  return (
    <form
      aria-label={texts.title}
      onSubmit={add}
      onKeyDown={(event) => event.key === 'Escape' && !isBusy && close()}
      className="flex flex-col gap-4 rounded-lg border border-line bg-card px-5 py-4 shadow-card"
    >
      <div>
        <h2 className="text-lg font-semibold text-ink">{texts.title}</h2>
        <p title={path} className="mt-0.5 truncate font-mono text-sm text-muted">
          {path}
        </p>
      </div>
      <TextField
        label={texts.name}
        value={name}
        autoFocus
        maxLength={60}
        onFocus={(event) => event.target.select()}
        onChange={(event) => change({ name: event.target.value })}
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
          onChange={(level) => change({ level })}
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
        <Button disabled={isBusy} onClick={close}>
          {texts.cancel}
        </Button>
      </div>
    </form>
  )
}
