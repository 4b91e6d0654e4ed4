// To-dos.

export interface Todo {
  id: string
  text: string
  createdAt: number
  /** The colour of the sticky note, from 0 to 4. */
  hue: number
  source: 'chat' | 'manual'
  /** Where the to-do came from, such as the title of a meeting. */
  origin?: string
  /** Whether the text may quote other people. Absent if the user wrote it, or if an earlier version stored it. */
  quotesOthers?: boolean
  /** The text may repeat what is in the user's mail. Coding agents never get to read it. */
  quotesMail?: boolean
  dueDate?: string
  dueTime?: string
  /** The user has removed the due day that the text mentions. */
  undated?: true
  /** Present only if the to-do is done. */
  doneAt?: number
  /** When the user last changed, ticked or reopened it. Older changes that come from the phone no longer count. */
  changedAt?: number
  /**
   * The action item of a meeting that the to-do was made from. Both fields are present, or neither. One that was pinned during the
   * meeting has the key of its own words until the summary says the same.
   */
  meetingId?: string
  actionKey?: string
  /** The id on the phone, if the phone has made the same to-do. */
  phoneId?: string
}

export interface TodoRequests {
  'todos:list': () => Todo[]
  'todos:add': (text: string) => Todo
  'todos:setDone': (input: { id: string; done: boolean }) => void
  'todos:delete': (id: string) => Todo | null
  'todos:restore': (deleted: Todo) => void
  'todos:update': (input: { id: string; text: string }) => Todo | null
  'todos:setDue': (input: { id: string; date: string | null }) => Todo | null
  'todos:remind': (id: string) => number
}

export interface TodoEvents {
  'todos:changed': []
}
