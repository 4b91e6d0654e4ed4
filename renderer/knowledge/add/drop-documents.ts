/*
 * Takes a drop through choosing, adding and opening, and counts the refusals of both stages
 * together.
 */
import { chooseDocuments, whyNotAdded } from '../../app/chosen-documents.ts'
import { addEach, fromFile, tellNotAdded, tellRefusals } from './adding.ts'
import { rememberPlace } from './show-added.ts'

/** Adds dropped documents one after the other, and opens the last of them. */
export async function dropDocuments(files: Iterable<File>, wiki: string): Promise<void> {
  // Must come before the first await, so that it records where the user was when the files were
  // dropped.
  const showAdded = rememberPlace()
  const chosen = await chooseDocuments(files)
  const { documents } = chosen
  // With 3 documents accepted and 2 refused, this is 5; failures while adding raise refused but
  // not count.
  const count = documents.length + chosen.refused
  tellRefusals(chosen.refusals)
  let { refused } = chosen
  const last = await addEach(documents.map(fromFile), wiki, ({ name, error }) => {
    refused++
    tellRefusals([whyNotAdded(name, error)])
  })
  if (last) await showAdded(last)
  if (refused > 0) tellNotAdded(refused, count)
}
