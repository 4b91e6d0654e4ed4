// What was typed into a form and is not stored yet. It outlives the window, and two people who take turns at one machine each
// find their own.

import { useApp } from './store.ts'
import { rememberEdits } from './unsaved-edits.ts'

/** Whoever is signed out while they type still is the one who typed. */
let account = useApp.getState().identity.userId ?? ''
useApp.subscribe(({ identity }) => {
  account = identity.userId ?? account
})

/** `key` names what is remembered on this machine. */
export function rememberDrafts<Drafts extends object>(key: string) {
  const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<Drafts>(key)
  return {
    keep: (drafts: Partial<Drafts>) => keepEdits(account, drafts),
    forget: (names?: (keyof Drafts)[]) => forgetEdits(account, names),
    unsaved: () => unsavedEdits(account),
  }
}
