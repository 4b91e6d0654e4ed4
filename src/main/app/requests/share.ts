/*
 * Translates the share requests of a page into calls of the sharing modules. Most inputs are
 * single objects of unknown shape; the helpers at the end turn them into a typed target, options,
 * or an id with an address, so that the sharing code gets values of the expected types. Sending
 * and updating both end in `share`; an update names no recipients and no options.
 */
import type { ShareOptions, ShareRequests, ShareTarget } from '../../../shared/contract/share.ts'
import { flag, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { readSetting } from '../../foundation/settings.ts'
import { removeRecipient, resendInvite, revokeShare } from '../../sharing/change-share.ts'
import { getDiscoverable, searchPeople, setDiscoverable } from '../../sharing/colleagues.ts'
import { copySharedToWiki } from '../../sharing/received/copy-shared.ts'
import { pullShared } from '../../sharing/received/pull-shared.ts'
import { share } from '../../sharing/share.ts'
import { listShares, shareStatus, sharesGoneWith } from '../../sharing/share-records.ts'
import type { HandlersOf } from './handlers.ts'

export const shareHandlers: HandlersOf<ShareRequests> = {
  'share:status': (input) => shareStatus(text(record(input).sourceKey)),
  'share:list': listShares,
  'share:goneWith': (input) => sharesGoneWith(asTarget(record(input).target)),
  'share:send': (input) => {
    const { target, recipients, options } = record(input)
    return share(asTarget(target), texts(recipients), asOptions(options))
  },
  'share:update': (input) => share(asTarget(record(input).target), []),
  'share:resend': (input) => resendInvite(...idAndEmail(input)),
  'share:removeRecipient': (input) => removeRecipient(...idAndEmail(input)),
  'share:revoke': (input) => revokeShare(text(record(input).id)),
  'share:senderName': () => readSetting('shareSenderName'),
  'share:people': (input) => searchPeople(text(record(input).q)),
  'share:getDiscoverable': getDiscoverable,
  'share:setDiscoverable': (input) => setDiscoverable(Boolean(record(input).on)),
  'share:pull': () => pullShared(),
  'share:copy': (input) => {
    const { relPath, toWiki } = record(input)
    return copySharedToWiki(text(relPath), text(toWiki))
  },
}

function asTarget(sent: unknown): ShareTarget {
  const { kind, wiki, relPath, id, includeNotes, includeTranscript } = record(sent)
  // Whatever is not a meeting is treated as a page, even when `kind` is missing.
  if (kind !== 'meeting') return { kind: 'page', wiki: text(wiki), relPath: text(relPath) }
  // For the two switches, undefined stays undefined, so a choice that wasn't sent remains distinct
  // from a choice of false.
  return {
    kind,
    id: text(id),
    includeNotes: includeNotes === undefined ? undefined : flag(includeNotes),
    includeTranscript: includeTranscript === undefined ? undefined : flag(includeTranscript),
  }
}

function asOptions(sent: unknown): ShareOptions {
  const { senderName, message, requireVerify, expiresDays } = record(sent)
  // Spreading `false` adds no key, so a value of the wrong type is left out instead of being set
  // to undefined. For `expiresDays`, null and 0 are kept, while the text '7' is dropped.
  return {
    senderName: onlyText(senderName),
    message: onlyText(message),
    ...(typeof requireVerify === 'boolean' && { requireVerify }),
    ...((expiresDays === null || typeof expiresDays === 'number') && { expiresDays }),
  }
}

/**
 * The result is spread into the arguments of the calls above. Both parts are strings, so the
 * compiler wouldn't notice if their order were swapped.
 */
function idAndEmail(input: unknown): [id: string, email: string] {
  const { id, email } = record(input)
  return [text(id), text(email)]
}
