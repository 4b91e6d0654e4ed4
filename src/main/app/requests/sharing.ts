import type { SharingRequests } from '../../../shared/contract/sharing.ts'
import { flag } from '../../../shared/untrusted.ts'
import { getNotesOffer, setNotesOffer } from '../../foundation/settings.ts'
import type { HandlersOf } from './handlers.ts'

export const sharingHandlers: HandlersOf<SharingRequests> = {
  'notes:getOffer': getNotesOffer,
  'notes:setOffer': (on) => setNotesOffer(flag(on)),
}
