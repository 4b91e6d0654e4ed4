import { chooseSpace, openUserSpace } from '../main/account/account-space.ts'

/** As the start after a change of the account opens it. */
export function openSpace(space: string): void {
  chooseSpace(space)
  openUserSpace()
}
