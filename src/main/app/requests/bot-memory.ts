/*
 * Lets pages list, read, store, correct, delete and restore memories, and read the profile and the
 * about page. Handlers that take arguments themselves read each one as text or a number first. A
 * deletion from here is marked as made by 'user'.
 */
import type { BotMemoryRequests } from '../../../shared/contract/bot-memory.ts'
import { number, onlyText, record, text } from '../../../shared/untrusted.ts'
import { readAbout, refreshAbout } from '../../memory/about-page.ts'
import { deleteMemory, restoreMemory } from '../../memory/change-memories.ts'
import { listMemories, readMemory } from '../../memory/memories.ts'
import { readProfile } from '../../memory/profile.ts'
import { listTidiedAway } from '../../memory/tidied-away.ts'
import { rememberText, updateMemoryBody } from '../../memory/typed-memories.ts'
import type { HandlersOf } from './handlers.ts'

export const botMemoryHandlers: HandlersOf<BotMemoryRequests> = {
  'bot:memories': listMemories,
  'bot:memoryRead': (name) => readMemory(text(name)),
  'bot:memoryDelete': (name) => deleteMemory(text(name), 'user'),
  'bot:memoriesTidied': listTidiedAway,
  'bot:memoryRestore': (version) => {
    // The page sends back what the deletion gave it, so the version is read again field by field.
    // Only `successor` goes through `onlyText`.
    const { name, page, updatedAt, successor } = record(version)
    return restoreMemory({
      name: text(name),
      page: text(page),
      updatedAt: number(updatedAt),
      successor: onlyText(successor),
    })
  },
  'bot:memoryProfile': readProfile,
  'bot:memoryRemember': (typed) => rememberText(text(typed)),
  'bot:about': readAbout,
  'bot:aboutRefresh': refreshAbout,
  'bot:memoryUpdateBody': (name, body, corrected) =>
    updateMemoryBody(text(name), text(body), text(corrected)),
}
