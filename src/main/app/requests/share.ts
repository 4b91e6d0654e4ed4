import type {
  NotesSendRequest,
  ShareOptions,
  ShareRequests,
  ShareTarget,
} from '../../../shared/contract/share.ts'
import { MAIL_LANGS } from '../../../shared/languages.ts'
import { flag, onlyText, record, text, texts } from '../../../shared/untrusted.ts'
import { getNotesOffer, getShareSenderName, setNotesOffer } from '../../foundation/settings.ts'
import { endNotesOffer } from '../../meetings/notes-offer.ts'
import { removeRecipient, resendInvite, revokeShare } from '../../sharing/change-share.ts'
import { getDiscoverable, searchPeople, setDiscoverable } from '../../sharing/colleagues.ts'
import { notesPlan } from '../../sharing/notes/notes-plan.ts'
import { cancelNotes, pendingNotesOf, queueNotes } from '../../sharing/notes/send-queue.ts'
import { copySharedToWiki } from '../../sharing/received/copy-shared.ts'
import { pullShared } from '../../sharing/received/pull-shared.ts'
import { share } from '../../sharing/share.ts'
import { listShares, shareStatus, sharesGoneWith } from '../../sharing/share-records.ts'
import type { HandlersOf } from './handlers.ts'

export const shareHandlers: HandlersOf<ShareRequests> = {
  'notes:getOffer': getNotesOffer,
  'notes:setOffer': (on) => setNotesOffer(flag(on)),
  'notes:plan': (id) => notesPlan(text(id)),
  'notes:dismiss': (id) => endNotesOffer(text(id)),
  'notes:send': (request) => queueNotes(asNotesRequest(request)),
  'notes:cancel': (pendingId) => cancelNotes(text(pendingId)),
  'notes:pending': (id) => pendingNotesOf(text(id)),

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

function asNotesRequest(sent: unknown): NotesSendRequest {
  const { meetingId, recipients, sections, message, senderName, lang, copyToSelf } = record(sent)
  const { summary, decisions, actions, followUps, notes, transcript } = record(sections)
  return {
    meetingId: text(meetingId),
    recipients: texts(recipients),
    sections: {
      summary: flag(summary),
      decisions: flag(decisions),
      actions: flag(actions),
      followUps: flag(followUps),
      notes: flag(notes),
      transcript: flag(transcript),
    },
    message: onlyText(message),
    senderName: onlyText(senderName),
    ...(MAIL_LANGS.includes(text(lang)) && { lang: text(lang) }),
    copyToSelf: flag(copyToSelf),
  }
}

function asTarget(sent: unknown): ShareTarget {
  const { kind, wiki, relPath, id, includeNotes, includeTranscript } = record(sent)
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
  return {
    senderName: onlyText(senderName),
    message: onlyText(message),
    ...(typeof requireVerify === 'boolean' && { requireVerify }),
    ...((expiresDays === null || typeof expiresDays === 'number') && { expiresDays }),
  }
}

function idAndEmail(input: unknown): [id: string, email: string] {
  const { id, email } = record(input)
  return [text(id), text(email)]
}
