import { hasLanded } from '../../src/shared/contract/to-come.ts'

/** Until the core sends the notes of meetings, none can be shared. */
export const CAN_SHARE = hasLanded('notes:send') && hasLanded('notes:plan')
