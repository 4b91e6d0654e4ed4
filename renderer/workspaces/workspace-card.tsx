/*
 * Renders one workspace as a list item: its name and path, the latest run, its actions and the
 * level that agents have there. The workspace comes in as a prop, and changes go out through
 * changeLevel, chooseForChat and removeWorkspace; the card holds no copy of them, so it shows a
 * new level only when it is rendered with a new workspace. Its only own state is whether the
 * question about removal stands in place of the buttons.
 */
import { Folder, Trash2 } from 'lucide-react'
import { useId, useState } from 'react'
import { LEVELS, type ListedWorkspace } from '../../src/shared/contract/workspaces.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { classes } from '../ui/classes.ts'
import { ConfirmQuestion } from '../ui/confirm-row.tsx'
import { Select } from '../ui/fields/select.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { isMac, SHOW_FOLDER } from '../ui/machine.ts'
import { changeLevel, chooseForChat, removeWorkspace } from './known-workspaces.ts'
import { lastRunLine } from './last-run.ts'
import { LEVEL_TEXTS } from './levels.ts'

/**
 * The wording for the machine is chosen when the module loads, as isMac is read here and not
 * during rendering.
 */
const TEXTS = {
  en: {
    used: 'Used in Chat',
    missing:
      "This folder isn't on disk any more — moved or deleted? Put it back, or remove it here and add the new location.",
    use: 'Use in Chat',
    open: 'Open Chat',
    finder: isMac ? 'Finder' : 'Folder',
    finderTip: SHOW_FOLDER.en,
    remove: 'Remove from the list (the folder stays)',
    consequence:
      'The folder stays as it is, but what teammates have changed there can no longer be undone, and what you have undone not brought back.',
    confirm: 'Yes, remove',
    keep: 'Keep',
    may: 'Teammates may',
  },
  zh: {
    used: '聊天在用',
    missing: '这个文件夹已经不在磁盘上了——移走或删掉了？放回原处，或者在这里移除，再添加新的位置。',
    use: '在聊天中使用',
    open: '打开聊天',
    finder: isMac ? '访达' : '文件夹',
    finderTip: SHOW_FOLDER.zh,
    remove: '从列表移除（文件夹保留）',
    consequence: '文件夹保持原样，但队友在那里做的改动就不能再撤销，撤销掉的也找不回来了。',
    confirm: '移除',
    keep: '保留',
    may: '队友权限',
  },
}

interface WorkspaceCardProps {
  workspace: ListedWorkspace
  isCurrent: boolean
  /**
   * The moment from which the age of the last run is counted; a card given the same value again
   * shows the same age.
   */
  now: Date
}

export function WorkspaceCard({ workspace, isCurrent, now }: WorkspaceCardProps) {
  const { id, name, path, level, missing } = workspace
  const language = useLanguage()
  const texts = TEXTS[language]
  // Serves twice below: the short texts name the options of the select, and the blurb of the
  // current level explains it beside them.
  const levels = LEVEL_TEXTS[language]
  // Names the list item, and describes its buttons through aria-describedby: each card has buttons
  // with the same words, and a screen reader needs the folder's name to tell them apart. useId
  // keeps the id unique among the cards.
  const heading = useId()
  // While true, the question replaces the whole row of buttons, so the folder can't be opened or
  // chosen in the meantime. The bin only sets this; removeWorkspace runs on confirmation, and
  // closing the question sets it back.
  const [isRemoving, setRemoving] = useState(false)

  function openChat() {
    // The current folder needs no new choice. For another one the choice is started but not
    // awaited, so the chat opens at once, whether or not the choice has been completed.
    if (!isCurrent) void chooseForChat(id)
    // getState reads the store at the time of the click without subscribing the card to it.
    useApp.getState().setView('chat')
  }

  // A missing folder takes precedence over the current one in the border, so a card that is both
  // looks missing but still carries the chip. Its buttons and its select stay in place. With
  // tabIndex -1 the item can be focused by a script but is no stop for the Tab key.
  return (
    <li
      aria-labelledby={heading}
      tabIndex={-1}
      className={classes(
        'rounded-lg border bg-card px-5 pt-4 pb-3 shadow-card',
        missing ? 'border-danger/60' : isCurrent ? 'border-ink/45' : 'border-line',
      )}
    >
      <div className="flex items-center gap-2">
        <Folder size={16} className="shrink-0 text-muted" aria-hidden />
        <h2 id={heading} title={name} className="min-w-0 truncate text-lg font-semibold text-ink">
          {name}
        </h2>
        {isCurrent && <Chip className="shrink-0">{texts.used}</Chip>}
      </div>
      <p title={path} className="mt-0.5 truncate font-mono text-sm text-muted">
        {path}
      </p>
      {missing && <p className="mt-2 text-pretty text-danger">{texts.missing}</p>}
      <p className="mt-2 text-sm text-muted">{lastRunLine(workspace, now, language)}</p>
      <div className="mt-3">
        {isRemoving ? (
          <ConfirmQuestion
            ask={texts.remove}
            shortAsk={texts.keep}
            consequence={texts.consequence}
            confirm={texts.confirm}
            keep={texts.keep}
            onConfirm={() => removeWorkspace(workspace)}
            onClose={() => setRemoving(false)}
          />
        ) : (
          <div className="flex flex-wrap items-center gap-2">
            {!isCurrent && (
              <Button aria-describedby={heading} onClick={() => void chooseForChat(id)}>
                {texts.use}
              </Button>
            )}
            <Button aria-describedby={heading} onClick={openChat}>
              {texts.open}
            </Button>
            <Button
              title={texts.finderTip}
              aria-describedby={heading}
              onClick={() => void ombrel.workspaces.reveal(id).catch(() => {})}
            >
              {texts.finder}
            </Button>
            <IconButton
              label={texts.remove}
              aria-describedby={heading}
              icon={<Trash2 size={15} />}
              className="ml-auto"
              onClick={() => setRemoving(true)}
            />
          </div>
        )}
      </div>
      <div className="mt-3 flex flex-wrap items-baseline gap-x-3 gap-y-1 border-t border-line pt-2.5">
        <span className="flex min-w-0 items-baseline gap-1 text-muted">
          {texts.may}
          <Select
            label={`${texts.may} — ${name}`}
            quiet
            value={level}
            options={LEVELS.map((value) => ({ value, label: levels[value].short }))}
            onChange={(next) => void changeLevel(id, next)}
            className="font-medium"
          />
        </span>
        <p className="min-w-0 flex-1 basis-64 py-1 text-sm text-pretty text-muted">{levels[level].blurb}</p>
      </div>
    </li>
  )
}
