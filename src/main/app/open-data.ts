import { openUserSpace } from '../account/account-space.ts'
import { installFileLogging } from '../foundation/log/file-log.ts'
import { handOverSharedData } from './hand-over-shared-data.ts'

let isOpen = false

/**
 * Opens the data of whoever uses this start. The first window comes later, since its page looks at once for what was
 * typed there by that account; and the lock earlier, since another instance may still work in the space that this one
 * would leave.
 */
export function openData(): void {
  if (isOpen) return
  isOpen = true
  installFileLogging()
  openUserSpace()
  handOverSharedData()
}
