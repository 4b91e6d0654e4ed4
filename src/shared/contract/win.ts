// The windows, and what the main window is to show.

/** What the Tools & Agents dialog has to know to complete a hand-off to an agent. */
export interface HandoffContext {
  meetingId: string
  meetingTitle: string
  /** What the application is asked to do. */
  prompt: string
}

export interface WinRequests {
  'win:focusMain': () => void
  /** Whether the main window shows the chat now. */
  'win:setChatShown': (isShown: boolean) => void
  'win:openMeeting': (id: string) => void
  'win:openHandoff': (context: HandoffContext) => void
  'win:hidePopover': () => void
  'win:setPopoverHeight': (height: number) => void
}

export interface WinEvents {
  'open-chat': []
  'chat-preset': [text: string]
  'open-meeting': [id: string]
  'open-meeting-share': [id: string]
  'open-handoff': [context: HandoffContext]
}
