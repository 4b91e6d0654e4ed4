// The view "Workspaces": the folders in which agents may work, and what they may do in each of them.

import { FolderOpen, Plus } from 'lucide-react'
import { useEffect } from 'react'
import { useHasTeam } from '../app/assistant-settings.ts'
import { useApp } from '../app/store.ts'
import { useNow } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { ListPlaceholder } from '../ui/list-placeholder.tsx'
import { AddWorkspace, pickFolder, usePicked } from './add-workspace.tsx'
import { loadWorkspaces, useWorkspaces } from './known-workspaces.ts'
import { WorkspaceCard } from './workspace-card.tsx'

/**
 * ListPlaceholder gets the whole object of a language spread into its props, so a key renamed here
 * may also have to be renamed there. Both languages need the same keys, since the view reads them
 * without a fallback.
 */
const TEXTS = {
  en: {
    title: 'Workspaces',
    intro:
      'Folders your teammates work in. Pick one in Chat, next to the attach button, and Claude Code, Codex and the others start there with the permissions you set here.',
    noTeam: 'Folders for your agent team. The team is switched off, so nobody works in them.',
    settings: 'Open Settings',
    add: 'New workspace',
    failed: "Couldn't load your workspaces.",
    retry: 'Try again',
    none: 'No workspaces yet',
    why: 'Add a project folder and your teammates can read it, and with your say-so change files in it. Without a workspace they only use the web and your Ombrel notes.',
    choose: 'Choose a folder',
  },
  zh: {
    title: '工作区',
    intro:
      '队友干活的文件夹。在聊天里的附件按钮旁边选一个，Claude Code、Codex 等队友就会在那里按你设的权限开工。',
    noTeam: '给 agent 团队用的文件夹。团队已关闭，所以现在没有人在里面工作。',
    settings: '打开设置',
    add: '新建工作区',
    failed: '没能读取你的工作区。',
    retry: '重试',
    none: '还没有工作区',
    why: '添加一个项目文件夹，队友就能阅读它；你同意的话，还能修改里面的文件。没有工作区时，队友只用网页和你的 Ombrel 笔记。',
    choose: '选择文件夹',
  },
}

/**
 * Shows one of three things below the heading: the placeholder while there is no list, an
 * invitation when the list is empty, or the cards. The form for a picked folder can stand above
 * the placeholder or the cards, and takes the place of the invitation.
 */
export function Workspaces() {
  const language = useLanguage()
  const texts = TEXTS[language]
  // No list yet and an empty list are different cases: the first shows the placeholder, which also
  // gets hasFailed and offers another attempt, and only the second may claim that there are no
  // workspaces.
  const { workspaces, currentId, hasFailed } = useWorkspaces()
  // The form is keyed by the path of the picked folder, so picking another folder starts a fresh
  // form instead of carrying over what was entered for the one before.
  const picked = usePicked((form) => form.picked)
  // The cards share this one moment, so their ages are all counted from the same time.
  const now = useNow()
  // Without a team, the form and the invitation are hidden and the button at the top leads to the
  // settings. Existing cards stay, so their levels can still be changed and folders removed.
  const hasTeam = useHasTeam()
  const setView = useApp((app) => app.setView)
  // Loads the list when the view appears and again whenever the window gets the focus. The empty
  // dependency list keeps it to one listener for as long as the view is mounted.
  useEffect(() => {
    void loadWorkspaces()
    // Agents may have worked here meanwhile.
    window.addEventListener('focus', loadWorkspaces)
    // Removal needs the very function that was added; a new arrow function in either place would
    // leave the listener behind after the view is closed.
    return () => window.removeEventListener('focus', loadWorkspaces)
  }, [])

  return (
    <div className="h-full overflow-y-auto">
      <div className="mx-auto max-w-176 px-8 pt-7 pb-12 max-sm:px-4">
        <div className="flex items-start justify-between gap-4">
          <h1 className="text-2xl font-semibold text-ink">{texts.title}</h1>
          {hasTeam ? (
            <Button icon={<Plus size={14} />} onClick={() => void pickFolder()}>
              {texts.add}
            </Button>
          ) : (
            <Button onClick={() => setView('settings')}>{texts.settings}</Button>
          )}
        </div>
        <p className="mt-1 max-w-140 text-pretty text-muted">{hasTeam ? texts.intro : texts.noTeam}</p>
        <div className="mt-6 flex flex-col gap-4">
          {hasTeam && picked && <AddWorkspace key={picked.path} picked={picked} />}
          {!workspaces && <ListPlaceholder {...texts} hasFailed={hasFailed} onRetry={loadWorkspaces} />}
          {hasTeam && workspaces?.length === 0 && !picked && (
            <div className="flex flex-col items-center rounded-lg border border-dashed border-line px-6 py-12 text-center">
              <FolderOpen size={26} className="text-faint" aria-hidden />
              <h2 className="mt-3 text-lg font-medium text-ink">{texts.none}</h2>
              <p className="mt-1 max-w-110 text-pretty text-muted">{texts.why}</p>
              <Button
                variant="primary"
                icon={<Plus size={14} />}
                className="mt-4"
                onClick={() => void pickFolder()}
              >
                {texts.choose}
              </Button>
            </div>
          )}
          {workspaces && workspaces.length > 0 && (
            <ul className="flex flex-col gap-4">
              {workspaces.map((workspace) => (
                <WorkspaceCard
                  key={workspace.id}
                  workspace={workspace}
                  isCurrent={workspace.id === currentId}
                  now={now}
                />
              ))}
            </ul>
          )}
        </div>
      </div>
    </div>
  )
}
