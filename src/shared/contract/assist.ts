// One answer of a model to one request, and opening an AI application.

export interface ChatMessage {
  role: 'system' | 'user' | 'assistant' | 'tool'
  content: unknown
  [field: string]: unknown
}

export interface AssistRequests {
  'assist:chat': (messages: ChatMessage[], options?: { fast?: boolean }) => string
  /** "cli" is an application that has no window to open. */
  'assist:openAgent': (id: string) => 'opened' | 'cli' | 'none'
}
