// The assistant: one-shot model answers and its picture.

export interface ChatMessage {
  role: 'system' | 'user' | 'assistant' | 'tool'
  content: unknown
  [field: string]: unknown
}

export interface AssistantRequests {
  'assist:chat': (messages: ChatMessage[], options?: { fast?: boolean }) => string
  /** Keeps a question that was asked outside the chat in the conversation; `where` says where. */
  'bot:logExchange': (where: string, question: string, answer: string) => void
  'bot:pickAvatarImage': () => { ok: boolean }
  /** The user's own picture as a data URL, empty without one. */
  'bot:avatarImage': () => string
}
