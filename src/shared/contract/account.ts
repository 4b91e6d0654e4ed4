// Signing in and out, and the account.

export interface AccountResult {
  ok: boolean
  /** The change was refused because a meeting is being recorded, or because of other work that `reason` names. */
  busy?: boolean
  /** Why the change was refused or failed, if there is more to say. */
  reason?: string
  /** A newer attempt to sign in has replaced this one. */
  cancelled?: boolean
  /** The application is about to restart with the data of another account. */
  relaunching?: boolean
}

export type SignInPhase = 'browser' | 'settling' | 'done' | 'failed'

/**
 * Who gets what is recorded or saved while nobody is signed in: the account that was signed in last, with its address if
 * that is known, or the first that signs in on this machine. After the deletion of an account it is nobody.
 */
export type WorkOwner = { who: 'last'; email: string } | { who: 'first' } | { who: 'nobody'; space: string }

export interface AccountRequests {
  'account:login': () => AccountResult
  'account:logout': () => AccountResult
  'account:delete': () => { ok: boolean; message?: string; relaunching?: true }
  'account:syncKeyStatus': () => { present: boolean; kid?: string }
  'account:takeSwitchNotice': () => string | null
  'account:whoseWork': () => WorkOwner
}

export interface AccountEvents {
  'account:phase': [phase: SignInPhase]
  /** A sentence about the work that must finish before the account can change. */
  'account:waits': [sentence: string]
  /** The account or its connections have changed, or the local service has started or stopped answering. */
  'connections-changed': []
}
