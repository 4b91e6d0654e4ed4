import { chooseSpace, openUserSpace } from '../main/account/account-space.ts'

/** Opens the data of an account, as Ombrel does at the start after the account has changed. */
export function openSpace(space: string): void {
  chooseSpace(space)
  openUserSpace()
}
