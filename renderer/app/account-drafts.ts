// Keeps what was typed into a form until it is stored. The drafts are still there when the window opens again, and each account
// that uses the machine finds only its own.

import type { StoreApi } from 'zustand'
import { useApp } from './store.ts'
import { rememberEdits } from './unsaved-edits.ts'

/** `rememberEdits` keeps texts by the id of their page; the drafts of a form need only one id. */
const FORM = ''

/** `key` names what is remembered on this machine. */
export function rememberDrafts<Drafts extends object>(key: string) {
  const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<Drafts>(key)
  // Earlier versions kept the drafts of all accounts in one place, each under the id of its account.
  const id = useApp.getState().identity.userId ?? FORM
  return {
    keep: (drafts: Partial<Drafts>) => keepEdits(FORM, drafts),
    forget(names?: (keyof Drafts)[]) {
      for (const kept of [FORM, id]) forgetEdits(kept, names)
    },
    unsaved: (): Partial<Drafts> => ({ ...unsavedEdits(id), ...unsavedEdits(FORM) }),
  }
}

/** Brings back the drafts of a form and keeps them from then on. `typed` picks them from the form's state; null forgets them. */
export function keepTyped<Form extends object>(
  key: string,
  form: StoreApi<Form>,
  typed: (form: Form) => Partial<Form> | null,
): void {
  const { keep, forget, unsaved } = rememberDrafts<Form>(key)
  form.setState(unsaved())
  form.subscribe((now) => {
    const drafts = typed(now)
    if (drafts) keep(drafts)
    else forget()
  })
}
