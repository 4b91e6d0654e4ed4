// The assistant: one-shot model answers and its picture.

export interface ChatMessage {
  role: 'system' | 'user' | 'assistant' | 'tool'
  content: unknown
  [field: string]: unknown
}

/** How Ombrel feels today: an emoji, and a few words in its own voice. */
export interface DailyMood {
  mood: string
  note: string
}

export interface AssistRequests {
  'assist:chat': (messages: ChatMessage[], options?: { fast?: boolean }) => string
  /** Adds a question that was asked on another screen to the conversation; `where` names that screen. */
  'bot:logExchange': (where: string, question: string, answer: string) => void
  'bot:mood': () => DailyMood | null
  'bot:pickAvatarImage': () => { ok: boolean }
  /** The picture that the user has chosen for the assistant, as a data URL; empty if there is none. */
  'bot:avatarImage': () => string
}
