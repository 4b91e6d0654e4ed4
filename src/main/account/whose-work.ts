// Knows who owns what is recorded or saved while nobody is signed in, so that the sign-in screen can say it.

import { join } from 'node:path'
import type { WorkOwner } from '../../shared/contract/account.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { activeSpace, hasOnlyLocalSpace, ownerOf } from './account-space.ts'
import { spaceDir } from './space-links.ts'

const emailPath = (space: string) => join(spaceDir(space), 'email.txt')

/** Stores the address of the account that has this space. The local service forgets it when the account signs out. */
export function noteEmail(space: string, email: string): void {
  if (readText(emailPath(space)) === email) return
  tryOrLog('[account] the address is not noted', () => writeFileAtomicSync(emailPath(space), email))
}

export function whoseWork(): WorkOwner {
  const space = activeSpace()
  const owner = ownerOf(space)
  if (owner) return { who: 'last', email: readText(emailPath(owner)) }
  return hasOnlyLocalSpace() ? { who: 'first' } : { who: 'nobody', space }
}
