// A snap: the user takes a picture of a part of the screen, and says in a small window what becomes of it. Only one
// waits at a time.

import { readFileSync, rmSync } from 'node:fs'
import { desktop } from '../../platform/desktop.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { notify } from '../foundation/system/notify.ts'
import { ensureScreenPermission } from '../foundation/system/screen-access.ts'
import { reasonForUser } from '../foundation/system/system-errors.ts'
import { hidePopover, isPopoverVisible } from '../windows/popover.ts'
import { closeSnapWindow, showSnapWindow } from '../windows/snap-window.ts'
import { scaledSnap, snapToChat } from './snap-to-chat.ts'
import { takePicture } from './take-picture.ts'

const THUMB_WIDTH = 320

let isCapturing = false
/** The file of the picture that the snap window shows. */
let pending: string | null = null

/** Does nothing while another snap is taken or waits for its answer. */
export async function startSnapCapture(): Promise<void> {
  if (isCapturing || pending) return
  isCapturing = true
  // The popover is a menu: what was chosen in it sends it away, and is about what lies below. Its page hides it too,
  // which may come before the permission is known.
  const isFromMenu = isPopoverVisible()
  if (isFromMenu) hidePopover()
  try {
    if (!(await ensureScreenPermission('for snaps', 'snap again'))) return
    pending = await (isFromMenu ? takePicture() : withoutOwnWindow(takePicture))
    if (pending) await showPending(pending)
  } catch (error) {
    discardPending()
    reportFailure('capture', error)
  } finally {
    isCapturing = false
  }
}

/** The window that the user works in would cover what they want to show. Behind one that fills the screen is nothing. */
async function withoutOwnWindow<Result>(take: () => Promise<Result>): Promise<Result> {
  const window = desktop.windows
    .all()
    .find((open) => open.isFocused() && open.isVisible() && !open.fillsScreen())
  window?.hide()
  try {
    return await take()
  } finally {
    if (window && !window.isDestroyed()) {
      window.show()
      window.focus()
    }
  }
}

async function showPending(file: string): Promise<void> {
  const png = readFileSync(file)
  const thumb = await scaledSnap(png, THUMB_WIDTH, 'image/png')
  // A PNG file begins with its width and height.
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)]
  // Without its window nobody could answer, and no other snap could be taken.
  showSnapWindow({ thumb, width, height }, discardPending)
}

function discardPending(): void {
  if (pending) rmSync(pending, { force: true })
  pending = null
}

/** What the chat is asked about a snap. The assistant saves it, since it reads pictures better than our own reader does. */
const QUESTIONS = {
  memory: {
    en: 'Please ingest the content of this screenshot into my knowledge wiki.',
    zh: '请把这张截图的内容存入我的知识库。',
  },
  ask: { en: '📸 Take a look at this screenshot', zh: '📸 帮我看这张截图' },
}

export async function handleSnapAction(action: string): Promise<void> {
  const file = pending
  pending = null
  closeSnapWindow()
  if (!file) return
  try {
    if (action === 'memory' || action === 'ask') {
      await snapToChat(file, QUESTIONS[action][resolveUiLanguage()])
    }
    if (action === 'cancel') rmSync(file, { force: true })
    if (action === 'copy') {
      await desktop.clipboard.writeImage(readFileSync(file))
      rmSync(file, { force: true })
      notify('Ombrel', 'Screenshot copied.')
    }
  } catch (error) {
    reportFailure(action, error)
  }
}

function reportFailure(action: string, error: unknown): void {
  console.error('[snap] action failed:', error)
  notify('Ombrel', `Snap ${action} failed — ${reasonForUser(error) || 'unknown error'}`)
}
