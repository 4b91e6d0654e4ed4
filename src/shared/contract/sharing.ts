// Sending a meeting's notes to its invitees and sharing pages with other people.

export interface SharingRequests {
  'notes:getOffer': () => boolean
  'notes:setOffer': (on: boolean) => void
}
