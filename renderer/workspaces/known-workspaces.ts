// The folders in which agents may work, which several screens share. The list stays in memory when its screen closes, so that the
// next one can be drawn at once.

import { create } from 'zustand'
import type { ListedWorkspace, WorkspaceLevel } from '../../src/shared/contract/workspaces.ts'
import { type Texts, textIn } from '../../src/shared/interface-language.ts'
import { newestOnly } from '../app/late-answers.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'

interface Known {
  /** Null until the core has answered for the first time. The one that was used last comes first. */
  workspaces: ListedWorkspace[] | null
  /** The workspace that the chat uses. */
  currentId: string | null
  /** The last request for the list failed. */
  hasFailed: boolean
}

export const useWorkspaces = create<Known>(() => ({ workspaces: null, currentId: null, hasFailed: false }))

/** Returns the workspace that the chat uses, if there is one. */
export function currentWorkspace({ workspaces, currentId }: Known): ListedWorkspace | undefined {
  return workspaces?.find(({ id }) => id === currentId)
}

const begin = newestOnly()

export async function loadWorkspaces(): Promise<void> {
  const isNewest = begin()
  const known = await ombrel.workspaces.list().catch(() => null)
  if (isNewest()) useWorkspaces.setState(known ? { ...known, hasFailed: false } : { hasFailed: true })
}

/** Waits until the core has told for the first time which workspace the chat uses, or has failed to. */
export async function workspacesKnown(): Promise<void> {
  const isAnswered = ({ workspaces, hasFailed }: Known) => workspaces !== null || hasFailed
  if (isAnswered(useWorkspaces.getState())) return
  const answered = new Promise<void>((resolve) => {
    const stop = useWorkspaces.subscribe((known) => {
      if (!isAnswered(known)) return
      stop()
      resolve()
    })
  })
  void loadWorkspaces()
  await answered
}

const say = (texts: Texts) => textIn(languageNow(), texts)

/** Lets the chat use another workspace, or none. If the core refuses, the old one comes back. */
export async function chooseForChat(id: string | null): Promise<void> {
  const before = useWorkspaces.getState().currentId
  const isNewest = begin()
  useWorkspaces.setState({ currentId: id })
  try {
    await ombrel.workspaces.setCurrent(id)
  } catch (error) {
    if (isNewest()) useWorkspaces.setState({ currentId: before })
    showFailure(
      error,
      say({ en: "Couldn't switch the workspace — try again.", zh: '没能换工作区，再试一次。' }),
    )
  }
}

/** The list shows the new level only when the core has stored it: until then, agents still have the old rights. */
export async function changeLevel(id: string, level: WorkspaceLevel): Promise<void> {
  try {
    await ombrel.workspaces.update(id, { level })
  } catch (error) {
    showFailure(error, say({ en: "Couldn't change that", zh: '没改成，再试一次' }))
  }
  await loadWorkspaces()
}

/** Returns whether the workspace was removed. */
export async function removeWorkspace({ id, name }: ListedWorkspace): Promise<boolean> {
  try {
    await ombrel.workspaces.remove(id)
  } catch (error) {
    showFailure(error, say({ en: "Couldn't remove that", zh: '没能移除，再试一次' }))
    return false
  }
  await loadWorkspaces()
  showActionToast(
    say({
      en: `Removed “${name}” from the list — the folder is untouched`,
      zh: `已把「${name}」从列表移除，文件夹没有动`,
    }),
  )
  return true
}

export interface NewWorkspace {
  path: string
  name: string
  level: WorkspaceLevel
}

/** Adds a folder, and lets the chat use it. Returns whether that worked. */
export async function addWorkspace(wanted: NewWorkspace): Promise<boolean> {
  try {
    const added = await ombrel.workspaces.create(wanted)
    // A folder that was in the list already has kept its old level, and agents might get more rights than were chosen now.
    const isAsWanted = added.level === wanted.level && added.name === wanted.name.trim()
    const { id, name } = isAsWanted ? added : await ombrel.workspaces.update(added.id, wanted)
    await ombrel.workspaces.setCurrent(id)
    showActionToast(
      say({
        en: `Workspace “${name}” is ready — it's the one Chat uses now`,
        zh: `工作区「${name}」好了，聊天现在就用它`,
      }),
    )
    return true
  } catch (error) {
    showFailure(error, say({ en: "Couldn't add that folder", zh: '没能添加这个文件夹，再试一次' }))
    return false
  } finally {
    await loadWorkspaces()
  }
}
