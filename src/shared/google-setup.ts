// The chat messages with which the set-up of Google Workspace begins, is left and ends. In their place, the user reads a sentence.

import type { Texts } from './interface-language.ts'

const COMMANDS = {
  '/setup google': { en: 'Set up Google Workspace', zh: '帮我设置 Google Workspace' },
  '/setup stop': { en: 'Stop the Google setup', zh: '先不设置 Google 了' },
  '/setup done': {
    en: "Google is connected — show me today's calendar",
    zh: 'Google 连好了，看看今天的日程',
  },
} satisfies Record<string, Texts>

export type GoogleCommand = keyof typeof COMMANDS

export function googleCommand(message: string): GoogleCommand | null {
  const typed = message.trim().toLowerCase()
  return Object.hasOwn(COMMANDS, typed) ? (typed as GoogleCommand) : null
}

export function wordsOfCommand(command: GoogleCommand): Texts {
  return COMMANDS[command]
}
