// To-dos, scheduled tasks and the heartbeat's settings.

export interface Todo {
  id: string
  text: string
  createdAt: number
  /** 0 to 4: the colour of the sticky note. */
  hue: number
  source: 'chat' | 'manual'
  /** Where it came from, such as the title of a meeting. */
  origin?: string
  /** Whether others may have had a word in it; absent where the user wrote it, and in what earlier versions stored. */
  quotesOthers?: boolean
  dueDate?: string
  dueTime?: string
  /** The user took away the due day that its words name. */
  undated?: true
  /** Present while it is done. */
  doneAt?: number
  /** The meeting's action item that it was made from; both or neither. */
  meetingId?: string
  actionKey?: string
  /** What the phone calls it, where it has made the same one. */
  phoneId?: string
}

export interface HeartbeatSettings {
  enabled: boolean
  intervalMin: number
  quietStart: number
  quietEnd: number
}

export interface TaskRequests {
  'todos:list': () => Todo[]
  'todos:add': (text: string) => Todo
  'todos:setDone': (input: { id: string; done: boolean }) => void
  'todos:delete': (id: string) => Todo | null
  'todos:restore': (deleted: Todo) => void
  'todos:update': (input: { id: string; text: string }) => Todo | null
  'todos:setDue': (input: { id: string; date: string | null }) => Todo | null
  'todos:remind': (id: string) => number
  'heartbeat:get': () => HeartbeatSettings
  'heartbeat:set': (patch: Record<string, unknown>) => HeartbeatSettings
}

export interface TaskEvents {
  'todos:changed': []
}
