// The stand-in for Electron's `dialog`, with which the application asks the user.

import type { Dialog, MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from 'electron'
import { mustBeReady } from './application.ts'
import { mac } from './connection.ts'
import { check, complete, isText } from './strict.ts'
import { BrowserWindow, whileAsking } from './windows.ts'

const BOX_TYPES = ['none', 'info', 'error', 'question', 'warning']

/** The arguments of a dialog: the window that it is attached to may come first. */
function ownerAndOptions<Options>(given: unknown[]): [BrowserWindow | null, Options] {
  // A single argument is the options, without an owner. With two, the first is the owner and the
  // last is the options.
  const owner = given.length > 1 ? given[0] : null
  check(owner === null || owner instanceof BrowserWindow, 'dialog: the first argument is no window')
  return [owner, given.at(-1) as Options]
}

let questions = 0

/**
 * Resolves to the index of the pressed button, or to `cancelId` if the signal aborts first.
 * Neither `signal` nor `cancelId` is sent to the Mac.
 */
async function answerTo({ signal, cancelId = 0, ...question }: MessageBoxOptions): Promise<number> {
  const id = ++questions
  const withdrawn = Promise.withResolvers<number>()
  signal?.addEventListener('abort', () => {
    // Withdrawing only removes the question from the Mac's list and never settles `ask`. Without
    // the second promise, the caller would wait forever.
    void mac('withdraw', id)
    withdrawn.resolve(cancelId)
  })
  return Promise.race([mac('ask', id, question), withdrawn.promise])
}

/**
 * Both file dialogs come through here. The owner is checked but not used further.
 */
async function choose(...given: unknown[]): Promise<string[]> {
  mustBeReady('dialog')
  const [, options] = ownerAndOptions<OpenDialogOptions & SaveDialogOptions>(given)
  const { title = '', message = '', buttonLabel = '', defaultPath = '', filters = [] } = options
  check([title, message, buttonLabel, defaultPath].every(isText), 'dialog: a text is none')
  check(
    filters.every(({ name, extensions }) => isText(name) && extensions.every(isText)),
    'dialog: wrong filters',
  )
  return mac('choose', options)
}

export const dialog = complete('dialog', {
  async showMessageBox(...given: unknown[]) {
    mustBeReady('dialog')
    const [owner, options] = ownerAndOptions<MessageBoxOptions>(given)
    check(owner, 'dialog: on a Mac, the application stands still while a question belongs to no window')
    const { type = 'none', message, detail = '', buttons = [], defaultId = 0, cancelId = 0 } = options
    check(BOX_TYPES.includes(type), `dialog: there is no type ${type}`)
    check([message, detail, ...buttons].every(isText), 'dialog: a text is none')
    // Both ids must be indexes of buttons: with two buttons, 0 and 1 pass and 2 doesn't. Without
    // buttons even the default 0 fails, so a message box needs at least one.
    check(
      [defaultId, cancelId].every((id) => id in buttons),
      'dialog: there is no such button',
    )
    const answer = answerTo(options)
    return { response: await whileAsking(owner, answer), checkboxChecked: false }
  },
  async showOpenDialog(...given: unknown[]) {
    const filePaths = await choose(...given)
    // No chosen paths means that the user canceled.
    return { canceled: filePaths.length === 0, filePaths }
  },
  async showSaveDialog(...given: unknown[]) {
    // Only the first chosen path counts here.
    const [filePath = ''] = await choose(...given)
    return { canceled: !filePath, filePath }
  },
} satisfies Partial<Dialog>)
