// Google Workspace.

import type { GoogleService } from '../google-services.ts'
import type { ChipAnswer } from './chat.ts'

export interface GoogleStatus {
  signedIn: boolean
  services: GoogleService[]
  /** Google no longer accepts the sign-in. */
  expired?: boolean
  /** Whose Google project Ombrel signs in with. Gmail needs the user's own. */
  clientSource?: 'bundled' | 'own' | 'none'
}

export interface GoogleRequests {
  /** Carries out a chip that does something: the name and the argument stand in the chip's brackets. */
  'google:action': (action: string, argument?: string) => ChipAnswer
  'google:status': () => GoogleStatus
  /** Like the status, after asking Google whether the sign-in still works. */
  'google:health': () => GoogleStatus
  /** Signs out of Google. With `wipe`, the user's own Google project is forgotten too. */
  'google:disconnect': (wipe: boolean) => void
  'google:proxy': () => string
  'google:setProxy': (proxy: string) => void
}
