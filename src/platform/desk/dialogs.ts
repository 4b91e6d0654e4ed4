import type { Desktop, Question } from '../desktop.ts'

/** A dialog that waits for the user. Calling `answer` closes it. */
export type OpenDialog =
  | { id: number; kind: 'question'; question: Question; answer(button: number | null): void }
  | {
      id: number
      kind: 'open'
      options: Parameters<Desktop['dialogs']['openFiles']>[0]
      answer(paths: string[]): void
    }
  | {
      id: number
      kind: 'save'
      options: Parameters<Desktop['dialogs']['saveFile']>[0]
      answer(path: string | null): void
    }

export interface Dialogs {
  readonly facility: Desktop['dialogs']
  open(): OpenDialog[]
}

export function createDialogs(changed: () => void): Dialogs {
  let dialogs: OpenDialog[] = []
  let lastId = 0

  function present<Answer>(describe: (id: number, answer: (answer: Answer) => void) => OpenDialog) {
    return new Promise<Answer>((resolve) => {
      const id = ++lastId
      const answer = (given: Answer) => {
        dialogs = dialogs.filter((dialog) => dialog.id !== id)
        changed()
        resolve(given)
      }
      dialogs.push(describe(id, answer))
      changed()
    })
  }

  return {
    facility: {
      async ask(question, withdrawn) {
        const button = await present<number | null>((id, answer) => {
          withdrawn?.addEventListener('abort', () => answer(null), { once: true })
          return { id, kind: 'question', question, answer }
        })
        return button ?? question.cancelButton ?? question.buttons.length - 1
      },
      // The browser's page shows questions beside the windows.
      openParentWith: () => {},
      openFiles: (options) => present((id, answer) => ({ id, kind: 'open', options, answer })),
      saveFile: (options) => present((id, answer) => ({ id, kind: 'save', options, answer })),
    },
    open: () => dialogs,
  }
}
