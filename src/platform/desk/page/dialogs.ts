import type { DialogView, Report } from '../wire.ts'
import { element, eraseGone } from './element.ts'
import { createFileDialog } from './file-dialog.ts'
import { logo } from './logo.ts'

type Answer = Extract<Report, { kind: 'dialog' }>['answer']

export interface Dialogs {
  draw(dialogs: DialogView[]): void
}

export function createDialogs(report: (report: Report) => void): Dialogs {
  const drawn = new Map<number, HTMLDialogElement>()

  function open(view: DialogView): HTMLDialogElement {
    const answer = (given: Answer) => report({ kind: 'dialog', dialog: view.id, answer: given })
    const dialog = view.kind === 'question' ? askQuestion(view, answer) : createFileDialog(view, answer)
    dialog.addEventListener('cancel', (event) => {
      event.preventDefault()
      answer(null)
    })
    document.body.append(dialog)
    dialog.showModal()
    return dialog
  }

  return {
    draw(dialogs) {
      eraseGone(drawn, dialogs)
      for (const view of dialogs) if (!drawn.has(view.id)) drawn.set(view.id, open(view))
    },
  }
}

function askQuestion(
  { question }: Extract<DialogView, { kind: 'question' }>,
  answer: (button: number) => void,
): HTMLDialogElement {
  const { message, detail = '', buttons, defaultButton = 0, kind = 'question' } = question
  const presses = buttons.map((label, place) =>
    element(
      'button',
      {
        className: place === defaultButton ? 'primary' : '',
        autofocus: place === defaultButton,
        onclick: () => answer(place),
      },
      label,
    ),
  )
  return element(
    'dialog',
    { className: `question ${kind}`, ariaLabel: message },
    logo(),
    element('h1', {}, message),
    element('p', {}, detail),
    element('div', { className: 'buttons' }, ...presses),
  )
}
