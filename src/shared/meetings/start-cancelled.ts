import { errMsg } from '../text.ts'

/** How the message of an error begins when the user has refused a start. */
export const START_CANCELLED_PREFIX = 'cancelled:'

/** Whether a recording didn't start because the user refused it. Then they need no message. */
export function isStartCancelled(error: unknown): boolean {
  // On the way to a page, an error gets the name of the request in front: "Error invoking …: Error: cancelled: …".
  return new RegExp(`(?:^|:\\s+)${START_CANCELLED_PREFIX}`).test(errMsg(error))
}
