// Chooses the folder in which agents work on the next message.

import { ChevronDown, Folder } from 'lucide-react'
import { useEffect } from 'react'
import { useApp } from '../../app/store.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { Menu, MenuItem, MenuSeparator } from '../../ui/overlays/menu.tsx'
import {
  chooseForChat,
  currentWorkspace,
  loadWorkspaces,
  useWorkspaces,
} from '../../workspaces/known-workspaces.ts'
import { LEVEL_TEXTS } from '../../workspaces/levels.ts'
import { pathFromHome } from '../../workspaces/path-from-home.ts'
import { chatLanguage, useChat } from '../chat-state.ts'

/**
 * `gone` is the short form for the button and its tooltip, `maybeMoved` the longer one for the
 * entry in the menu.
 */
const TEXTS = {
  en: {
    none: 'No workspace',
    withoutFolder: 'Web and your Ombrel notes only',
    pick: 'Pick a workspace for your teammates to work in',
    gone: 'folder not found',
    maybeMoved: 'Folder not found (moved or deleted?)',
    manage: 'New or manage workspaces…',
  },
  zh: {
    none: '无工作区',
    withoutFolder: '只用网页和你的 Ombrel 笔记',
    pick: '选一个工作区，队友就在那个文件夹里干活',
    gone: '文件夹找不到了',
    maybeMoved: '文件夹找不到了（移走或删掉了？）',
    manage: '新建或管理工作区…',
  },
}

export function WorkspacePicker() {
  const language = useChat(chatLanguage)
  const texts = TEXTS[language]
  // Without a loaded list, the menu still offers "No workspace" and the way to manage workspaces.
  const workspaces = useWorkspaces((known) => known.workspaces)
  // The check mark in the menu compares objects and not ids, so this has to be the very entry of
  // the list above. A copy with the same id would leave all entries unchecked.
  const current = useWorkspaces(currentWorkspace)
  // `void` keeps the promise from being returned, since React expects an effect to return a
  // cleanup function or nothing. The list is loaded again whenever the menu opens, so that changes
  // made in the meantime show up.
  useEffect(() => void loadWorkspaces(), [])

  const levels = LEVEL_TEXTS[language]
  // A missing folder takes precedence over the level, because the level says little about a folder
  // that can't be found. Without a current workspace this stays empty, and the tooltip invites the
  // user to pick one.
  const state = current && (current.missing ? texts.gone : levels[current.level].short)
  // A choice isn't handed to the composer. It goes to the shared state of the workspaces through
  // chooseForChat, with null for none, and choiceForMessage reads the current id from there when a
  // message is sent.
  return (
    <Menu
      side="top"
      align="start"
      onOpenChange={(isOpen) => isOpen && void loadWorkspaces()}
      trigger={
        <Button
          variant="quiet"
          icon={<Folder size={14} aria-hidden />}
          title={current ? `${current.path} · ${state}` : texts.pick}
          isShrinkable
        >
          <span className="inline-block max-w-48 truncate align-bottom">{current?.name ?? texts.none}</span>
          {current?.missing && <span className="text-danger"> · {texts.gone}</span>}
          <ChevronDown size={12} className="ml-1 inline text-faint" aria-hidden />
        </Button>
      }
    >
      <MenuItem checked={!current} onSelect={() => void chooseForChat(null)}>
        {texts.none}
        <Detail text={texts.withoutFolder} />
      </MenuItem>
      {workspaces?.map((workspace) => (
        <MenuItem
          key={workspace.id}
          icon={<Folder size={14} />}
          checked={workspace === current}
          onSelect={() => void chooseForChat(workspace.id)}
        >
          {workspace.name}
          <Detail
            title={workspace.path}
            isWrong={workspace.missing}
            text={workspace.missing ? texts.maybeMoved : levels[workspace.level].short}
            rest={` · ${pathFromHome(workspace.path)}`}
          />
        </MenuItem>
      ))}
      <MenuSeparator />
      <MenuItem onSelect={() => useApp.getState().setView('workspaces')}>{texts.manage}</MenuItem>
    </Menu>
  )
}

interface DetailProps {
  text: string
  /**
   * Follows `text` on the same line but never turns red, so a missing folder has a red notice and
   * a path in the usual colour.
   */
  rest?: string
  /**
   * Holds the full path as a tooltip, because the line shows a shortened one and may cut it off.
   */
  title?: string
  isWrong?: boolean
}

function Detail({ text, rest, title, isWrong }: DetailProps) {
  return (
    <span title={title} className="block truncate text-sm text-muted">
      <span className={classes(isWrong && 'text-danger')}>{text}</span>
      {rest}
    </span>
  )
}
