/*
 * Lets a page list, read, edit and delete memories, add one from typed text, and read the profile.
 * It can also read the about page or have it refreshed. The memory modules do the work; names and
 * bodies are read as text before they get there.
 */
import type { MemoryRequests } from '../../../shared/contract/memory.ts'
import { text } from '../../../shared/untrusted.ts'
import { readAbout, refreshAbout } from '../../memory/about-page.ts'
import { deleteMemory } from '../../memory/change-memories.ts'
import { listMemories, readMemory } from '../../memory/memories.ts'
import { readProfile } from '../../memory/profile.ts'
import { rememberText, updateMemoryBody } from '../../memory/remember.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * Deletions from a page are passed on with `'user'` as their origin.
 */
export const memoryHandlers: HandlersOf<MemoryRequests> = {
  'bot:memories': listMemories,
  'bot:memoryRead': (name) => readMemory(text(name)),
  'bot:memoryDelete': (name) => deleteMemory(text(name), 'user'),
  'bot:memoryProfile': readProfile,
  'bot:memoryRemember': (typed) => rememberText(text(typed)),
  'bot:about': readAbout,
  'bot:aboutRefresh': refreshAbout,
  'bot:memoryUpdateBody': (name, body) => updateMemoryBody(text(name), text(body)),
}
