/*
 * Connects the account requests of a page to the functions that do the work, handing them on
 * directly except for the status of the sync key.
 */
import type { AccountRequests } from '../../../shared/contract/account.ts'
import { deleteAccount } from '../../account/delete-account.ts'
import { login, logout } from '../../account/sign-in.ts'
import { takeAccountSwitchNotice } from '../../account/switch-notice.ts'
import { ensureSyncKey, syncKeyStatus } from '../../account/sync-key.ts'
import { whoseWork } from '../../account/whose-work.ts'
import type { HandlersOf } from './handlers.ts'

export const accountHandlers: HandlersOf<AccountRequests> = {
  'account:login': login,
  'account:logout': logout,
  'account:delete': deleteAccount,
  'account:syncKeyStatus': async () => {
    // A failure to get the key is swallowed, so the page still receives a status instead of an
    // error.
    await ensureSyncKey().catch(() => null)
    return syncKeyStatus()
  },
  'account:takeSwitchNotice': takeAccountSwitchNotice,
  'account:whoseWork': whoseWork,
}
