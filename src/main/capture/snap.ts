// A snap is a screenshot of a part of the screen. After taking it, the user chooses in a small window what to do with
// it. Only one snap can wait for this choice at a time.

import { readFileSync, rmSync } from 'node:fs'
import { desktop } from '../../platform/desktop.ts'
import { type Texts, textIn } from '../../shared/interface-language.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { lastingWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { confirmInPassing, notify } from '../foundation/system/notify.ts'
import { ensureScreenPermission } from '../foundation/system/screen-access.ts'
import { reasonForUser } from '../foundation/system-errors.ts'
import { isSignedOut } from '../service/local-service.ts'
import { hidePopover, isPopoverVisible } from '../windows/popover.ts'
import { closeSnapWindow, showSnapWindow } from '../windows/snap-window.ts'
import { saveImageToKnowledge } from './save-to-knowledge.ts'
import { scaledSnap, snapToChat } from './snap-to-chat.ts'
import { takePicture } from './take-picture.ts'

export const SIGN_IN_TO_ASK: Texts = { en: 'Sign in to ask Ombrel', zh: '登录后才能问 Ombrel' }
const THUMB_WIDTH = 320

const FOR_SNAPS = { en: 'for snaps', zh: '截图' }
const SNAP_AGAIN = { en: 'snap again', zh: '再截一次图' }

let isCapturing = false
/** The file of the snap that waits for the user's choice. */
let pendingFile: string | null = null

/** Lets the user take a snap. Does nothing while another one is being taken or waits for the user's choice. */
export async function startSnapCapture(): Promise<void> {
  if (isCapturing || pendingFile) return
  isCapturing = true
  // A snap that is started from the menu (the popover) is meant to show the windows below it, so the menu is closed.
  // The page in the menu closes it too, so whether it was open has to be checked before waiting for the permission.
  const isFromMenu = isPopoverVisible()
  if (isFromMenu) hidePopover()
  try {
    if (!(await ensureScreenPermission(FOR_SNAPS, SNAP_AGAIN))) return
    pendingFile = await (isFromMenu ? takePicture() : withHiddenWindow(takePicture))
    if (pendingFile) await showPending(pendingFile)
  } catch (error) {
    discardPending()
    reportFailure('capture', error)
  } finally {
    isCapturing = false
  }
}

/**
 * Hides Ombrel's active window while the snap is taken, since it would cover what the user wants to show. A full-screen
 * window stays, since there is nothing behind it.
 */
async function withHiddenWindow<Result>(take: () => Promise<Result>): Promise<Result> {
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
  // If the window closes without a choice, the snap is discarded. Otherwise it would keep the user from taking another
  // one.
  showSnapWindow({ thumb, width, height }, discardPending)
}

function discardPending(): void {
  if (pendingFile) rmSync(pendingFile, { force: true })
  pendingFile = null
}

/**
 * The messages that are sent to the chat with a snap. Saving it to Knowledge is also left to the assistant, since it
 * reads pictures better than `readPictureText`.
 */
const QUESTIONS = {
  memory: {
    en: 'Please ingest the content of this screenshot into my knowledge wiki.',
    zh: '请把这张截图的内容存入我的知识库。',
  },
  ask: { en: '📸 Take a look at this screenshot', zh: '📸 帮我看这张截图' },
}

/** Does what the user has chosen for the waiting snap. */
export async function handleSnapAction(action: string): Promise<void> {
  const file = pendingFile
  pendingFile = null
  closeSnapWindow()
  if (!file) return
  try {
    if (action === 'memory' || action === 'ask') {
      if (!(await isSignedOut())) await snapToChat(file, QUESTIONS[action][resolveUiLanguage()])
      else if (action === 'memory') await lastingWork('document', () => saveImageToKnowledge(file))
      else throw new ErrorForUser(SIGN_IN_TO_ASK)
    }
    if (action === 'cancel') rmSync(file, { force: true })
    if (action === 'copy') {
      await desktop.clipboard.writeImage(readFileSync(file))
      rmSync(file, { force: true })
      confirmInPassing(
        'Ombrel',
        textIn(resolveUiLanguage(), { en: 'Screenshot copied.', zh: '截图已复制。' }),
      )
    }
  } catch (error) {
    reportFailure(action, error)
  }
}

function reportFailure(action: string, error: unknown): void {
  console.error('[snap] action failed:', error)
  const language = resolveUiLanguage()
  const reason = reasonForUser(error, language)
  const failure = textIn(language, {
    en: `Snap ${action} failed — ${reason || 'unknown error'}`,
    zh: `截图没有成功——${reason || '原因不明'}`,
  })
  notify('Ombrel', failure)
}
