// The chat messages that begin, leave and finish the set-up of Google Workspace, such as "/setup google".

import {
  allServicesWork,
  formerSignInWorks,
  googleCommand,
  wordsOfCommand,
} from '../../../shared/google-setup.ts'
import { type InterfaceLanguage, textIn } from '../../../shared/interface-language.ts'
import { flag } from '../../../shared/untrusted.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { adoptStockConfig, useBundledClient } from '../client-choice.ts'
import { ownClientChosen } from '../client-file.ts'
import { gwsErrorCopy } from '../gws-failures.ts'
import { TOOL_MISSING } from '../gws-tool.ts'
import { getGoogleSetup } from '../setup-progress.ts'
import { workspaceStatus } from '../workspace-status.ts'
import { beginSetup, checkServices, chosenServices, endSetup, setupSnapshot } from './setup.ts'
import { commonReason, outcomeOf } from './setup-actions.ts'
import * as words from './setup-texts.ts'

interface CommandOutcome {
  /** What the user has said in place of the command. */
  text: string
  /** What the chat tells below that. */
  notices: string[]
  /** The answer, if it is always the same. Otherwise, the assistant answers. */
  reply?: string
}

/** Carries out a command. Returns null for any other message. */
export async function runGoogleCommand(message: string): Promise<CommandOutcome | null> {
  const command = googleCommand(message)
  if (!command) return null
  const language = resolveUiLanguage()
  const text = textIn(language, wordsOfCommand(command))
  if (command === '/setup stop') {
    endSetup()
    return { text, notices: [], reply: textIn(language, words.STOPPED) }
  }
  if (!workspaceStatus().engine) return { text, notices: [], reply: gwsErrorCopy(TOOL_MISSING) }
  return command === '/setup done' ? finish(text, language) : begin(text, language)
}

async function begin(text: string, language: InterfaceLanguage): Promise<CommandOutcome> {
  const notices: string[] = []
  if (adoptStockConfig()) notices.push(textIn(language, words.ADOPTED))
  else if (workspaceStatus().clientSource === 'none' && !ownClientChosen()) useBundledClient()

  const status = workspaceStatus()
  if (formerSignInWorks(status)) {
    const toOwn = flag(getGoogleSetup().project) ? words.GOES_ON : words.NEEDS_OWN_PROJECT
    notices.push(textIn(language, ownClientChosen() ? toOwn : words.USES_BUNDLED_UNSIGNED))
  } else if (status.signedIn && !status.switchPending) {
    const failing = await checkServices()
    if (failing.length === 0) {
      endSetup()
      notices.push(words.alreadyConnected(chosenServices(), language, workspaceStatus().email))
      return { text: textIn(language, words.SHOW_STATUS), notices }
    }
    notices.push(commonReason(failing) ?? words.notWorkingYet(failing, language))
  }
  beginSetup()
  return { text, notices }
}

/** The set-up only ends when all services that the user has chosen work. */
async function finish(text: string, language: InterfaceLanguage): Promise<CommandOutcome> {
  const failing = allServicesWork(setupSnapshot()) ? [] : await checkServices()
  if (allServicesWork(setupSnapshot())) {
    endSetup()
    const hasMail = chosenServices().includes('gmail')
    return { text: hasMail ? textIn(language, words.SHOW_DAY_AND_MAIL) : text, notices: [] }
  }
  return { text: textIn(language, words.SHOW_STATUS), notices: [outcomeOf(failing)] }
}
