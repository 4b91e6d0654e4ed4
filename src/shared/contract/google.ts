// Google Workspace.

import type { GoogleService } from '../google-services.ts'
import type { ChipAnswer } from './chat.ts'

export interface GoogleStatus {
  signedIn: boolean
  services: GoogleService[]
}

export interface GoogleRequests {
  /** Carries out a chip that does something: the name and the argument stand in the chip's brackets. */
  'google:action': (action: string, argument?: string) => ChipAnswer
  'google:status': () => GoogleStatus
  'google:proxy': () => string
  'google:setProxy': (proxy: string) => void
}
