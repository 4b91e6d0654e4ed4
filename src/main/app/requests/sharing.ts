/*
 * Serves the requests about the notes offer and about sharing. Objects sent by a page are reduced
 * to known fields and converted before they reach the sharing modules, with small helpers for the
 * shapes that several requests have in common. A first sending goes to `sendShare` with recipients
 * and options, an update to `updateShare` with nothing but the target.
 */
import type { ShareOptions, ShareTarget, SharingRequests } from '../../../shared/contract/sharing.ts'
import { flag, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { getNotesOffer, getShareSenderName, setNotesOffer } from '../../foundation/settings.ts'
import { getDiscoverable, searchPeople, setDiscoverable } from '../../sharing/colleagues.ts'
import { copySharedToWiki } from '../../sharing/copy-shared.ts'
import { pullShared } from '../../sharing/pull-shared.ts'
import {
  removeRecipient,
  resendInvite,
  revokeShare,
  sendShare,
  updateShare,
} from '../../sharing/send-share.ts'
import { shareStatus } from '../../sharing/share-records.ts'
import type { HandlersOf } from './handlers.ts'

export const sharingHandlers: HandlersOf<SharingRequests> = {
  'notes:getOffer': getNotesOffer,
  'notes:setOffer': (on) => setNotesOffer(flag(on)),

  'share:status': (input) => shareStatus(text(record(input).sourceKey)),
  'share:send': (input) => {
    const { target, recipients, options } = record(input)
    return sendShare(asTarget(target), texts(recipients), asOptions(options))
  },
  'share:update': (input) => updateShare(asTarget(record(input).target)),
  'share:resend': (input) => resendInvite(...idAndEmail(input)),
  'share:removeRecipient': (input) => removeRecipient(...idAndEmail(input)),
  'share:revoke': (input) => revokeShare(text(record(input).id)),
  'share:senderName': getShareSenderName,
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
  // Decides which fields count: for a page `wiki` and `relPath`, for a meeting `id` and the
  // switches. Fields of the other kind are dropped, so { kind: 'meeting', id: 'm1', wiki: 'w' }
  // loses its `wiki`.
  if (kind !== 'meeting') return { kind: 'page', wiki: text(wiki), relPath: text(relPath) }
  return {
    kind,
    id: text(id),
    includeNotes: includeNotes === undefined ? undefined : flag(includeNotes),
    includeTranscript: includeTranscript === undefined ? undefined : flag(includeTranscript),
  }
}

function asOptions(sent: unknown): ShareOptions {
  const { senderName, message, requireVerify, expiresDays } = record(sent)
  // `requireVerify` and `expiresDays` appear as keys just when their type fits. An explicit null
  // for `expiresDays` passes and so differs from a missing value.
  return {
    senderName: onlyText(senderName),
    message: onlyText(message),
    ...(typeof requireVerify === 'boolean' && { requireVerify }),
    ...((expiresDays === null || typeof expiresDays === 'number') && { expiresDays }),
  }
}

/**
 * Returns a tuple rather than an object so that callers can spread it straight into (id, email)
 * parameters; the order must match theirs.
 */
function idAndEmail(input: unknown): [id: string, email: string] {
  const { id, email } = record(input)
  return [text(id), text(email)]
}
