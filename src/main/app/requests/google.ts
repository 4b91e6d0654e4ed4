/*
 * Serves the pages that set up, check and disconnect Google, and answers the chips shown in the
 * chat. One request, `google:action`, carries both chip answers and set-up actions: the chip
 * handlers are tried first, and what none of them claims goes to the set-up. A client file can be
 * picked by hand, and its content then goes to `importChosenClient`.
 */
import { desktop } from '../../../platform/desktop.ts'
import type { ChipAnswer } from '../../../shared/contract/bot-chat.ts'
import type { ClientImport, GoogleRequests } from '../../../shared/contract/google.ts'
import { textIn } from '../../../shared/interface-language.ts'
import { flag, text } from '../../../shared/untrusted.ts'
import { removeAnsweredChips } from '../../chat/chips.ts'
import { readTextFile } from '../../foundation/read-text.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { UNREADABLE } from '../../google/failure-texts.ts'
import { getGoogleProxy, setGoogleProxy } from '../../google/proxy.ts'
import { verifyServices } from '../../google/service-checks.ts'
import { importChosenClient } from '../../google/setup/downloads-watch.ts'
import { setSetupEmail, setSetupServices, setupSnapshot } from '../../google/setup/setup.ts'
import { runAction } from '../../google/setup/setup-actions.ts'
import { disconnectGoogle } from '../../google/sign-out.ts'
import { googleHealth, workspaceStatus } from '../../google/workspace-status.ts'
import { answerLoopChip } from '../../heartbeat/follow-ups/follow-up-chips.ts'
import { answerPageChip } from '../../heartbeat/review/left-pages.ts'
import { answerApprovalChip } from '../../turns/approvals/approval-chips.ts'
import { getMainWindow } from '../../windows/main-window.ts'
import type { HandlersOf } from './handlers.ts'

async function pickClientSecret(): Promise<ClientImport | { ok: false; cancelled: true }> {
  const [file] = await desktop.dialogs.openFiles({
    title: textIn(resolveUiLanguage(), {
      en: 'Choose the client JSON you downloaded from Google Cloud',
      zh: '选择从 Google Cloud 下载的客户端 JSON',
    }),
    filters: [{ name: 'JSON', extensions: ['json'] }],
    parent: getMainWindow(),
  })
  // A closed dialog gives no file. It is marked as cancelled, so the page can tell it from a
  // failure, which carries an error text.
  if (!file) return { ok: false, cancelled: true }
  let json: string
  try {
    // Only the reading is guarded here. Errors from the import below are not turned into the text
    // for an unreadable file.
    json = readTextFile(file)
  } catch {
    return { ok: false, error: textIn(resolveUiLanguage(), UNREADABLE) }
  }
  return importChosenClient(json)
}

/** Returns null for the actions of the set-up. */
async function answerChip(action: string, argument: string): Promise<ChipAnswer | null> {
  // The order counts: the first handler that returns something other than null or undefined ends
  // the chain, even if its answer is a failure. The later handlers then don't run.
  const answer =
    (await answerApprovalChip(action, argument)) ??
    (await answerLoopChip(action, argument)) ??
    (await answerPageChip(action, argument))
  // Chips go away after a successful answer only, so the user can tap them again after a failed
  // one.
  if (answer?.ok) await removeAnsweredChips(action, argument)
  return answer
}

/**
 * `satisfies` checks the handlers against the contract but keeps their own, more exact types.
 */
export const googleHandlers = {
  'google:action': async (action, argument) =>
    (await answerChip(text(action), text(argument))) ?? runAction(text(action), text(argument)),
  'google:status': workspaceStatus,
  'google:health': googleHealth,
  'google:verify': verifyServices,
  'google:disconnect': (wipe) => disconnectGoogle(flag(wipe)),
  'google:pickClientSecret': pickClientSecret,
  'google:setupSnapshot': setupSnapshot,
  'google:setupEmail': (email) => setSetupEmail(text(email)),
  'google:setupServices': setSetupServices,
  'google:proxy': getGoogleProxy,
  'google:setProxy': (proxy) => setGoogleProxy(text(proxy)),
} satisfies HandlersOf<GoogleRequests>
