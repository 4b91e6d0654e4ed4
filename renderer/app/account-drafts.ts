// What was typed into a form and is not stored yet. It outlives the window, and two people who take turns at one machine each
// find their own.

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
