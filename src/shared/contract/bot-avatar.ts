// The assistant's picture and mood.

/** How Ombrel feels today: an emoji, and a few words in its own voice. */
export interface DailyMood {
  mood: string
  note: string
}

export interface BotAvatarRequests {
  'bot:mood': () => DailyMood | null
  'bot:pickAvatarImage': () => { ok: boolean }
  /** The picture that the user has chosen for the assistant, as a data URL; empty if there is none. */
  'bot:avatarImage': () => string
}

export interface BotAvatarEvents {
  'avatar:changed': []
}
