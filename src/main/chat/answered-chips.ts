import { conversation } from './conversation.ts'

/** Removes the chips of a message of which the user has tapped one, so that they aren't offered again. */
export async function removeAnsweredChips(action: string, argument: string): Promise<void> {
  const chat = await conversation()
  const isTapped = (chip: string) => chip.startsWith(`[${action}:${argument}]`)
  const row = chat.rows.findLast(({ suggestions }) => suggestions?.some(isTapped))
  if (!row) return
  chat.change(row, { suggestions: undefined })
  chat.storeSoon()
}
