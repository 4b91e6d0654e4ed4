import { stripAnchors } from '../../shared/meetings/summary-anchors.ts'
import { clip, inOneLine, localDateStamp } from '../../shared/text.ts'
import { recordLoopsInAssistantMessage } from '../followups/raising/raises.ts'
import { notify } from '../foundation/system/notify.ts'
import { somebodyComesBack } from '../foundation/system/presence.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { recordCommitmentsInAssistantMessage } from '../tasks/commitment-mentions.ts'
import { showBanner } from '../windows/banner-window.ts'
import { sendToMainWindow } from '../windows/main-window.ts'

const CARD_CHARS = 200

/** Shows the result of a scheduled task in a banner on the screen, whatever the user is doing. */
export function showResultBanner(title: string, body: string, task?: string): void {
  const text = bannerText(body)
  try {
    showBanner({ kind: 'reminder', title, text, at: Date.now(), ...(task && { task }) })
  } catch (error) {
    console.warn('[notify] no banner could be shown:', error)
    notify(`Ombrel — ${title}`, text, () => sendToMainWindow('open-chat'))
  }
  void recordMentioned(body)
}

const LINK = /\[([^[\]\n]*)\]\([^()\s]*\)/g
/** The end of a paragraph or heading without a full stop. */
const PARAGRAPH_END = /(?<=[\p{L}\p{N})])[ \t]*\n[ \t]*\n/gu
const ITEM = /\n[ \t]*[-*+][ \t]+/g
const MARKS = /^[ \t]*(?:#{1,6}|[-*+>])[ \t]+|\*\*|`/gm

/** Turns Markdown into plain text in one line, since a banner can't format it. */
export function bannerText(markdown: string): string {
  const unmarked = stripAnchors(markdown).replace(LINK, '$1').replace(ITEM, ' · ').replace(MARKS, '')
  return clip(inOneLine(unmarked.replace(PARAGRAPH_END, ' · ')), CARD_CHARS)
}

/**
 * Records which follow-ups and action items the user was told about, so that they aren't brought up again too soon. What was told to
 * an empty room counts when they come back on the same day: after a holiday, they would otherwise never hear of it again.
 */
export async function recordMentioned(message: string): Promise<void> {
  const toldOn = localDateStamp()
  await tryOrLog('[notify] could not record what was mentioned', async () => {
    await somebodyComesBack()
    if (localDateStamp() !== toldOn) return
    await recordLoopsInAssistantMessage(message)
    await recordCommitmentsInAssistantMessage(message)
  })
}
