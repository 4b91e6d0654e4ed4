// What was typed into a form and is not stored yet. It outlives the window, and two people who take turns at one machine each
// find their own.

import type { StoreApi } from 'zustand'
import { useApp } from './store.ts'
import { rememberEdits } from './unsaved-edits.ts'

const FORM = ''

/** `key` names what is remembered on this machine. */
export function rememberDrafts<Drafts extends object>(key: string) {
  const { keepEdits, forgetEdits, unsavedEdits } = rememberEdits<Drafts>(key)
  // Under their ids earlier versions kept what the accounts had typed, all in one place.
  const id = useApp.getState().identity.userId ?? FORM
  return {
    keep: (drafts: Partial<Drafts>) => keepEdits(FORM, drafts),
    forget(names?: (keyof Drafts)[]) {
      for (const kept of [FORM, id]) forgetEdits(kept, names)
    },
    unsaved: (): Partial<Drafts> => ({ ...unsavedEdits(id), ...unsavedEdits(FORM) }),
  }
}

/** Keeps what `typed` finds in the state of a form, until that is null, and brings it back when the window opens again. */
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
