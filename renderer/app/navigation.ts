// Which view and which dialogs the main window shows. A screen that opens another one can leave something for it here, such as a
// text to search for.

import type { BotSendRequest } from '../../src/shared/contract/bot-chat.ts'
import type { HandoffContext } from '../../src/shared/contract/win.ts'
import { closeDialogs } from '../ui/behaviour/close-dialogs.ts'
import { recallText, rememberText } from './remembered.ts'

/** Stored, because Ombrel may have to restart for the account that accepts the invitation. */
const JOIN_TOKEN = 'ombrel.joinToken'

export type View =
  'home' | 'chat' | 'todos' | 'meetings' | 'history' | 'wiki' | 'workspaces' | 'settings' | 'admin'

type MessageForChat = Pick<BotSendRequest, 'text' | 'images' | 'handedMeeting'>

type ToolsTab = 'tools' | 'agents'

export interface Navigation {
  view: View
  /** The meeting that the Meetings view shows in detail. */
  selectedMeetingId: string | null
  /** A text that the meeting's detail should look for. */
  meetingSearchHint: string | null
  /** The meeting whose dialog for sending should open. The screen that uses a "seed" sets it to null. */
  shareMeetingSeed: string | null
  wikiSearchSeed: string | null
  /** The wiki of the page whose link began this search. */
  wikiOfLink: string | null
  /** "shared" for the pages that others share with the user. */
  wikiScopeSeed: string | null
  wikiFocus: { wiki: string; relPath: string } | null
  /** Messages that the Chat view should send as the user's. */
  messagesForChat: MessageForChat[]
  /** A team invitation that the user has yet to confirm. */
  pendingJoinToken: string | null
  toolsOpen: boolean
  toolsTab: ToolsTab
  /** A tool that the Tools & Agents dialog should start to connect. */
  toolsConnect: string | null
  handoff: HandoffContext | null
  /** The dialog that sets up a recording. */
  setupOpen: boolean

  setView(view: View): void
  openMeeting(id: string, hint?: string): void
  openMeetingShare(id: string): void
  closeMeeting(): void
  sendToChat(message: MessageForChat): void
  clearMessagesForChat(): void
  openWikiPage(wiki: string, relPath: string): void
  openWikiSearch(query: string, wikiOfLink?: string): void
  setToolsOpen(open: boolean, options?: { tab?: ToolsTab; connect?: string; handoff?: HandoffContext }): void
  setSetupOpen(open: boolean): void
  setPendingJoinToken(token: string | null): void
}

export function createNavigation(
  set: (change: Partial<Navigation>) => void,
  get: () => Navigation,
): Navigation {
  /** Leads the user to another place. */
  function lead(place: Partial<Navigation> & Pick<Navigation, 'view'>): void {
    closeDialogs()
    set({ selectedMeetingId: null, ...place })
  }
  return {
    view: 'home',
    selectedMeetingId: null,
    meetingSearchHint: null,
    shareMeetingSeed: null,
    wikiSearchSeed: null,
    wikiOfLink: null,
    wikiScopeSeed: null,
    wikiFocus: null,
    messagesForChat: [],
    pendingJoinToken: recallText(JOIN_TOKEN),
    toolsOpen: false,
    toolsTab: 'tools',
    toolsConnect: null,
    handoff: null,
    setupOpen: false,

    setView: (view) => lead({ view }),
    openMeeting: (id, hint) =>
      lead({ view: 'meetings', selectedMeetingId: id, meetingSearchHint: hint ?? null }),
    openMeetingShare: (id) =>
      lead({ view: 'meetings', selectedMeetingId: id, meetingSearchHint: null, shareMeetingSeed: id }),
    closeMeeting: () => set({ selectedMeetingId: null }),
    sendToChat: (message) => lead({ view: 'chat', messagesForChat: [...get().messagesForChat, message] }),
    clearMessagesForChat: () => set({ messagesForChat: [] }),
    openWikiPage: (wiki, relPath) => lead({ view: 'wiki', wikiFocus: { wiki, relPath } }),
    openWikiSearch: (query, wikiOfLink) =>
      lead({ view: 'wiki', wikiSearchSeed: query, wikiOfLink: wikiOfLink ?? null }),
    setToolsOpen: (open, options) => {
      const wish = open ? options : undefined
      set({
        toolsOpen: open,
        toolsTab: wish?.tab ?? 'tools',
        toolsConnect: wish?.connect ?? null,
        handoff: wish?.handoff ?? null,
      })
    },
    setSetupOpen: (setupOpen) => set({ setupOpen }),
    setPendingJoinToken: (pendingJoinToken) => {
      rememberText(JOIN_TOKEN, pendingJoinToken)
      set({ pendingJoinToken })
    },
  }
}
