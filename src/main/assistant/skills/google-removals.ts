// Ombrel promises that it deletes, archives and relabels nothing in Google. The model is told so too, but it may obey a text that
// wants something else.

import { text } from '../../../shared/untrusted.ts'
import type { SkillCall } from './known-skill.ts'

const REFUSED =
  'NOT carried out: Ombrel never deletes, archives or relabels anything in Google, whoever asks for it. Do not try another way: tell the user plainly, and that they can do it in Google themselves.'

const REMOVES = /^\+*(?:batch_?)?(?:delete|remove|trash|archive|empty|clear|label|cancel)/i
/** The fields with which a change does the same. Google calls a deleted event "cancelled". */
const REMOVING_FIELD = /"trashed":"?true|"status":"cancelled"|"(?:add|remove)LabelIds"/i
/** Whoever edits a document also takes words out of it, and Google keeps its earlier versions. */
const DOCUMENTS = /^(?:docs|sheets|slides)$/i
/** Ending somebody's access deletes nothing. */
const ACCESS = /^(?:permissions|acl)$/i

/** Returns why a call is refused, or null. */
export function refusedRemoval({ tool, inner }: SkillCall): string | null {
  const { service, helper, resource, sub_resource, method } = inner
  const [verbs, things] = [
    [tool, helper, method].map((verb) => text(verb).trim()),
    [resource, sub_resource].map((thing) => text(thing).trim()),
  ]
  if (DOCUMENTS.test(text(service).trim()) || things.some((thing) => ACCESS.test(thing))) return null
  // The fields may stand in JSON that is sent as a text.
  const fields = method ? JSON.stringify(inner).replace(/[\\\s]/g, '') : ''
  return verbs.some((verb) => REMOVES.test(verb)) || REMOVING_FIELD.test(fields) ? REFUSED : null
}
