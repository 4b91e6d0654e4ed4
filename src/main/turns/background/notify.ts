import { clip, errMsg, inOneLine } from '../../../shared/text.ts'
import { recordDelivered } from '../../followups/raising/raises.ts'
import { notify } from '../../foundation/system/notify.ts'
import { recordCommitmentsMentioned } from '../../tasks/commitment-mentions.ts'
import { showBanner } from '../../windows/banner-window.ts'

const CARD_CHARS = 200

/** Tells the user, wherever they are on the screen, what a scheduled task has come to. */
export function notifyScheduled(title: string, body: string): void {
  const text = bannerText(body)
  try {
    showBanner({ kind: 'reminder', title, text })
  } catch (error) {
    console.warn('[notify] no banner could be shown:', error)
    notify(`Ombrel — ${title}`, text)
  }
  void recordMentioned(body)
}

const LINK = /\[([^[\]\n]*)\]\([^()\s]*\)/g
const ITEM = /\n[ \t]*[-*+][ \t]+/g
const MARKS = /^[ \t]*(?:#{1,6}|[-*+>])[ \t]+|\*\*|`/gm

/** A banner would show the marks of Markdown as they are. */
export function bannerText(markdown: string): string {
  return clip(inOneLine(markdown.replace(LINK, '$1').replace(ITEM, ' · ').replace(MARKS, '')), CARD_CHARS)
}

/** What the user has just been told needn't be brought up again so soon. */
async function recordMentioned(message: string): Promise<void> {
  try {
    recordDelivered(message)
    await recordCommitmentsMentioned(message)
  } catch (error) {
    console.warn('[notify] could not record what was mentioned:', errMsg(error))
  }
}
