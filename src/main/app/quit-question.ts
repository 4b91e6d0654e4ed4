import { desktop } from '../../platform/desktop.ts'

/** Asks the user whether to quit although something is still running. Returns true for "Quit anyway". */
export async function quitsAnyway(message: string, detail: string): Promise<boolean> {
  const answer = await desktop.dialogs.ask({
    kind: 'question',
    message,
    detail,
    buttons: ['Wait', 'Quit anyway'],
    defaultButton: 0,
    cancelButton: 0,
  })
  return answer === 1
}
