import { openUserSpace } from '../account/account-space.ts'
import { installFileLogging } from '../foundation/log/file-log.ts'
import { handOverSharedData } from './hand-over-shared-data.ts'

let isOpen = false

/**
 * Opens the data of the account for this start. Before that, the single-instance lock must have been taken, since
 * another instance may still be working with the data. The first window must open only afterwards, since its page
 * immediately reads the texts that this account has typed there.
 */
export function openData(): void {
  if (isOpen) return
  isOpen = true
  installFileLogging()
  openUserSpace()
  handOverSharedData()
}
