// Checks every request of a page. Only Ombrel's own pages get an answer, and they learn only the message of an error.

import { type AskingPage, desktop } from '../../platform/desktop.ts'
import { errMsg, inOneLine } from '../../shared/text.ts'
import { runningWork } from '../foundation/running-work.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { reasonForUser } from '../foundation/system-errors.ts'
import { isClickCatcher } from '../windows/popover.ts'

const URL_CHARS = 120

let hasWarnedOfForeignPage = false

export function handle(channel: string, handler: (page: AskingPage, args: unknown[]) => unknown): void {
  desktop.requests.handle(channel, async (page, args) => {
    if (!isTrustedSender(page)) {
      if (!hasWarnedOfForeignPage && !isLateCatcher(page)) {
        hasWarnedOfForeignPage = true
        console.warn(`[ipc] refused ${channel} from an untrusted frame: ${page.url.slice(0, URL_CHARS)}`)
      }
      throw new Error("That didn't go through — try again from Ombrel.")
    }
    // The page still belongs to the former account. It closes in a moment, so it needs no answer.
    if (runningWork.isRelaunching) return new Promise(() => {})
    try {
      return await handler(page, args)
    } catch (error) {
      console.error(`[ipc] ${channel} failed: ${inOneLine(errMsg(error))}`)
      throw new Error(reasonForUser(error, resolveUiLanguage()))
    }
  })
}

export function guardNavigation(): void {
  desktop.requests.guardNavigation((url) => {
    if (isTrustedRendererUrl(url)) return true
    console.warn(`[windows] blocked navigation to ${url.slice(0, URL_CHARS)}`)
    return false
  })
}

function isTrustedSender(page: AskingPage): boolean {
  if (isTrustedRendererUrl(page.url)) return true
  return page.url.startsWith('data:') && isClickCatcher(page.window)
}

/**
 * Returns whether the request comes from a click catcher of the popover that has just closed. Its page may report the
 * same press once more, which is harmless.
 */
function isLateCatcher(page: AskingPage): boolean {
  return page.url.startsWith('data:') && !page.window
}

function isTrustedRendererUrl(url: string): boolean {
  if (!url) return false
  if (url.startsWith(desktop.requests.pagesAddress)) return true
  const developmentServer = desktop.application.isPackaged
    ? null
    : URL.parse(process.env.OMBREL_DEV_SERVER ?? '')
  return developmentServer !== null && URL.parse(url)?.origin === developmentServer.origin
}
