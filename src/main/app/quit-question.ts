import { desktop } from '../../platform/desktop.ts'

/** Asks whoever quits in the middle of something whether to end all the same. */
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
