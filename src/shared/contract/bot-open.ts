// What a link or a button of the chat opens outside of Ombrel.

export interface BotOpenRequests {
  'bot:openUrl': (url: string) => void
  'bot:openTerminal': () => void
  'bot:revealLog': (path?: string) => void
}
