import { textIn } from '../../../../src/shared/interface-language.ts'
import { ombrel } from '../../../ombrel.ts'
import { languageNow } from '../../../ui/language.ts'
import { showMeeting, usePage } from '../page-state.ts'
import { tellNotSaved } from './reopen-editors.ts'

const NOT_SAVED = {
  en: "Couldn't save the new title — it's still the old one. Try again.",
  zh: '没能保存新标题——现在还是原来的。再试一次。',
}

/** Gives the meeting another title, which is shown at once. Returns false if the core can't save it; then the old one returns. */
export async function saveTitle(typed: string): Promise<boolean> {
  const { meeting } = usePage.getState()
  const title = typed.trim()
  if (!meeting || !title || title === meeting.title) return true

  showMeeting({ ...meeting, title })
  try {
    await ombrel.meetings.setTitle(meeting.id, title)
    return true
  } catch {
    const now = usePage.getState().meeting
    if (now?.id === meeting.id && now.title === title) showMeeting({ ...now, title: meeting.title })
    tellNotSaved(meeting.id, textIn(languageNow(), NOT_SAVED))
    return false
  }
}
