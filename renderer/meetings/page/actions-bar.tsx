/*
 * Shows the row of buttons above a meeting and builds the minutes that two of them give away.
 * Copying and saving both call minutes(), so they yield the same Markdown, made from the page
 * state at the moment of the click. The bar itself holds one piece of state: which confirming
 * question is open, shared between deleting and writing the summary again. Who the meeting was
 * shared with comes from a store of its own.
 */
import { Download, Share2 } from 'lucide-react'
import { useState } from 'react'
import { CopyIconButton } from '../../app/copy-button.tsx'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { showShareDialog, useWhoHasIt } from '../../sharing/who-has-it.ts'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { languageNow, useLanguage } from '../../ui/language.ts'
import { meetingActionCandidates } from './actions/action-candidates.ts'
import { doneItems } from './actions/picks.ts'
import { DeleteButton } from './delete-button.tsx'
import { HandOffMenu } from './hand-off/hand-off-menu.tsx'
import { minutesFilename, minutesMarkdown } from './minutes-markdown.ts'
import { usePage } from './page-state.ts'
import { RegenerateButton } from './summary/regenerate-button.tsx'

const TEXTS = {
  en: {
    save: 'Save minutes as Markdown',
    saveMore: 'Save the minutes with your notes as a Markdown file (.md)',
    handOff: 'Whole meeting, minutes, a follow-up, or research',
    copy: 'Copy minutes',
    copyMore: 'Copy the minutes — title, summary, action items & your notes as markdown',
    saved: 'Minutes saved',
    notSaved: "Couldn't save the minutes",
    share: 'Share',
    shareMore: 'Share the recap with people by email',
    // For two recipients the button reads "Shared (2)", and its tooltip, made by the next
    // function, names both.
    shared: (people: string[]) => `Shared (${people.length})`,
    sharedMore: (people: string[]) => `Shared with ${people.join(', ')}`,
  },
  zh: {
    save: '把会议纪要存成 Markdown',
    saveMore: '把会议纪要和你的笔记存成 Markdown 文件（.md）',
    handOff: '整场会议、会议纪要、跟进邮件或调研',
    copy: '复制会议纪要',
    copyMore: '复制会议纪要——标题、纪要、行动项和你的笔记，Markdown 格式',
    saved: '会议纪要已保存',
    notSaved: '没能保存会议纪要',
    share: '分享',
    shareMore: '用邮件把会议纪要分享给别人',
    shared: (people: string[]) => `已分享（${people.length}）`,
    sharedMore: (people: string[]) => `已分享给 ${people.join('、')}`,
  },
}

/** The buttons for the whole meeting: delete, copy, save, share, write the summary again, and hand off. */
export function ActionsBar() {
  const { copy, copyMore, save, saveMore, handOff } = TEXTS[useLanguage()]
  // One value for both questions, so that they can't be open at the same time. Opening the
  // hand-off menu sets it to null, which closes either.
  const [question, setQuestion] = useState<'delete' | 'replace' | null>(null)
  // Makes the props for one of the two buttons. If 'delete' is open and the other button calls
  // setAsking(true), the value becomes 'replace', and the delete button gets isAsking false in the
  // same render.
  const asking = (about: 'delete' | 'replace') => ({
    isAsking: question === about,
    setAsking: (isAsking: boolean) => setQuestion(isAsking ? about : null),
  })
  return (
    <div>
      <div className="flex flex-wrap items-center justify-end gap-x-0.5 gap-y-1.5">
        <DeleteButton {...asking('delete')} />
        <CopyIconButton label={copy} title={copyMore} size="md" isAlwaysVisible getText={minutes} />
        <IconButton
          label={save}
          title={saveMore}
          icon={<Download size={15} />}
          onClick={() => void saveMinutes()}
        />
        <span className="mx-2 h-4 w-px bg-line max-sm:hidden" />
        <div className="flex flex-wrap items-center justify-end gap-2">
          <ShareButton />
          <RegenerateButton {...asking('replace')} />
          <HandOffMenu onOpen={() => setQuestion(null)} />
        </div>
      </div>
      <p className="mt-0.5 text-right text-xs text-faint">{handOff}</p>
    </div>
  )
}

/**
 * Runs from a click and not during rendering, so it reads the store with getState and the language
 * with languageNow instead of hooks.
 */
async function saveMinutes() {
  const { meeting } = usePage.getState()
  if (!meeting) return
  try {
    // The text is built inside the try as well, so an error while composing the minutes leads to
    // the same message as a failed save.
    const { saved } = await ombrel.meetings.saveMinutes({
      filename: minutesFilename(meeting),
      content: minutes(),
    })
    // An answer with saved false is no error: it passes without any message.
    if (saved) showActionToast(TEXTS[languageNow()].saved)
  } catch {
    showActionToast(TEXTS[languageNow()].notSaved, 'error')
  }
}

/**
 * Returns an empty string while no meeting is loaded. Notes that are null or undefined count as
 * empty, and the items to tick come from doneItems, which joins items ticked here with finished
 * to-dos.
 */
function minutes(): string {
  const page = usePage.getState()
  if (!page.meeting) return ''
  const candidates = meetingActionCandidates(page.meeting)
  return minutesMarkdown(page.meeting, candidates, doneItems(page), page.notes ?? '', page.userName)
}

function ShareButton() {
  const texts = TEXTS[useLanguage()]
  // Without a share the button offers sharing; with one it shows the number of recipients. A click
  // opens the same dialog in both cases.
  const share = useWhoHasIt((open) => open.share)
  return (
    <Button
      icon={<Share2 size={14} />}
      title={share ? texts.sharedMore(share.recipients) : texts.shareMore}
      onClick={() => showShareDialog()}
    >
      {share ? texts.shared(share.recipients) : texts.share}
    </Button>
  )
}
