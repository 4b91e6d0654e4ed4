// The object `ombrel`, with which every page talks to the core. It names all requests and events, and contains no
// rules.

import type { CalendarSource } from '../src/shared/contract/calendar.ts'
import type { EventName, PushedEvents } from '../src/shared/contract/events.ts'
import type { KnowledgeScope } from '../src/shared/contract/meetings.ts'
import type { LiveActionFeedback, LiveActionSuggestion } from '../src/shared/contract/recording.ts'
import type { Channel, Requests } from '../src/shared/contract/requests.ts'
import type { ScheduleChange } from '../src/shared/contract/schedules.ts'
import type { ShareOptions, ShareTarget } from '../src/shared/contract/sharing.ts'

/** How requests and events travel between a page and the core. */
export interface Transport {
  ask(channel: string, args: unknown[]): Promise<unknown>
  listen(channel: string, listener: (...payload: unknown[]) => void): () => void
  /** Sends a message that gets no answer. */
  tell(channel: string): void
  /** Returns the path on disk of a file that the page got from a drop or a file picker. */
  pathForFile(file: File): string
}

type Answer<C extends Channel> = Promise<Awaited<ReturnType<Requests[C]>>>

export function createBridge(transport: Transport) {
  const ask = <C extends Channel>(channel: C, ...args: Parameters<Requests[C]>) =>
    transport.ask(channel, args) as Answer<C>
  const request =
    <C extends Channel>(channel: C) =>
    (...args: Parameters<Requests[C]>) =>
      ask(channel, ...args)
  /** Subscribes to an event that has a payload. */
  const pushed =
    <E extends EventName>(event: E) =>
    (listener: (payload: PushedEvents[E][0]) => void) =>
      transport.listen(event, (payload) => listener(payload as PushedEvents[E][0]))
  /** Subscribes to an event that only says that something has changed. */
  const signal = (event: EventName) => (listener: () => void) => transport.listen(event, () => listener())

  return {
    startup: {
      status: request('startup:status'),
      onChanged: pushed('startup-changed'),
    },
    daemon: {
      status: request('daemon:status'),
      identity: request('daemon:identity'),
    },
    update: {
      state: request('update:state'),
      relaunch: request('update:relaunch'),
      onState: pushed('update:state'),
    },
    meetings: {
      list: request('meetings:list'),
      get: request('meetings:get'),
      setTitle: request('meetings:setTitle'),
      search: (query: string) => ask('meetings:search', { query }),
      delete: request('meetings:delete'),
      setSummary: request('meetings:setSummary'),
      ensureFinalize: request('meetings:ensureFinalize'),
      renameSpeaker: request('meetings:renameSpeaker'),
      knowledgeScope: (id: string) => ask('meetings:knowledgeScope', { id }),
      setKnowledgeScope: (id: string, scope: KnowledgeScope) =>
        ask('meetings:setKnowledgeScope', { id, scope }),
      openActions: request('meetings:openActions'),
      actionState: request('meetings:actionState'),
      actionPicks: request('meetings:actionPicks'),
      addActionTodo: (id: string, key: string) => ask('meetings:addActionTodo', { id, key }),
      removeActionTodo: (id: string, key: string) => ask('meetings:removeActionTodo', { id, key }),
      setActionChecked: (id: string, key: string, checked: boolean) =>
        ask('meetings:setActionChecked', { id, key, checked }),
      saveMinutes: request('meetings:saveMinutes'),
      onSummaryUpdated: pushed('meetings:summaryUpdated'),
    },
    recording: {
      start: request('recording:start'),
      active: request('recording:active'),
      starting: request('recording:starting'),
      stop: request('recording:stop'),
      keepGoing: request('recording:keepGoing'),
      setLanguage: request('recording:setLanguage'),
      saveNotes: request('recording:saveNotes'),
      readNotes: request('recording:readNotes'),
      saveNoteImage: request('recording:saveNoteImage'),
      noteImage: request('recording:noteImage'),
      attachDocs: request('recording:attachDocs'),
      searchDocs: request('recording:searchDocs'),
      onUpdate: pushed('recording:update'),
      onInterim: pushed('recording:interim'),
      onAutoEnd: pushed('recording:autoEnd'),
      onNotesChanged: pushed('recording:notesChanged'),
      wrapUpToChat: request('recording:wrapUpToChat'),
    },
    screenText: {
      state: request('screenText:state'),
      set: request('screenText:set'),
      allow: request('screenText:allow'),
      front: request('screenText:front'),
      onState: pushed('screenText:state'),
      sharing: request('live:sharing'),
      onSharing: pushed('live:sharing'),
    },
    speakers: {
      diagnose: request('speakers:diagnose'),
    },
    liveActions: {
      detect: request('liveActions:detect'),
      run: request('liveActions:run'),
      feedback: (feedback: LiveActionFeedback, s: LiveActionSuggestion, finalTitle?: string) =>
        ask('liveActions:feedback', { feedback, s, finalTitle }),
    },
    live: {
      open: request('live:open'),
      hide: request('live:hide'),
      close: request('live:close'),
    },
    tools: {
      usage: request('gateway:usage'),
      openWeb: request('gateway:openWeb'),
      connect: request('gateway:connect'),
      connections: request('tools:connections'),
      connectProviders: request('tools:connectProviders'),
      connectionScopes: request('tools:connectionScopes'),
      expiredConnections: request('tools:expiredConnections'),
      disconnect: request('tools:disconnect'),
      skills: request('tools:skills'),
      disabledSkills: request('tools:disabledSkills'),
      setSkillEnabled: request('tools:setSkillEnabled'),
      saveCredential: request('tools:saveCredential'),
    },
    assist: {
      chat: request('assist:chat'),
      openAgent: request('assist:openAgent'),
    },
    bot: {
      send: request('bot:send'),
      cancel: request('bot:cancel'),
      clear: request('bot:clear'),
      running: request('bot:running'),
      onStatus: pushed('bot:status'),
      history: request('bot:history'),
      images: request('bot:images'),
      feedback: (ts: number, feedback: 'up' | 'down' | null) => ask('bot:feedback', { ts, feedback }),
      onDone: pushed('bot:done'),
      onRun: pushed('bot:run'),
      onEdited: pushed('bot:edited'),
      memories: request('bot:memories'),
      memoryRead: request('bot:memoryRead'),
      memoryDelete: request('bot:memoryDelete'),
      memoryRestore: request('bot:memoryRestore'),
      memoryProfile: request('bot:memoryProfile'),
      memoryRemember: request('bot:memoryRemember'),
      memoryUpdateBody: request('bot:memoryUpdateBody'),
      onMemoriesChanged: signal('bot:memoriesChanged'),
      onMemorySaved: pushed('bot:memorySaved'),
      about: request('bot:about'),
      aboutRefresh: request('bot:aboutRefresh'),
      schedules: request('bot:schedules'),
      scheduleToggle: (id: string, enabled: boolean) => ask('bot:scheduleToggle', { id, enabled }),
      scheduleDelete: request('bot:scheduleDelete'),
      scheduleRestore: request('bot:scheduleRestore'),
      scheduleCreate: request('bot:scheduleCreate'),
      scheduleUpdate: (id: string, patch: ScheduleChange) => ask('bot:scheduleUpdate', { id, patch }),
      scheduleRunNow: request('bot:scheduleRunNow'),
      onSchedulesChanged: signal('bot:schedulesChanged'),
      logExchange: request('bot:logExchange'),
      openTerminal: request('bot:openTerminal'),
      openUrl: request('bot:openUrl'),
      revealLog: request('bot:revealLog'),
    },
    calendar: {
      getSource: request('calendar:getSource'),
      setSource: (source: CalendarSource) => ask('calendar:setSource', { source }),
      upcoming: request('calendar:upcoming'),
      refresh: request('calendar:refresh'),
      calendars: request('calendar:calendars'),
      setCalendars: request('calendar:setCalendars'),
      record: request('calendar:record'),
    },
    vocab: {
      list: request('vocab:list'),
      add: request('vocab:add'),
      remove: request('vocab:remove'),
      restore: request('vocab:restore'),
    },
    habits: {
      meetingDefaults: request('habits:meetingDefaults'),
    },
    home: {
      captureStats: request('home:captureStats'),
    },
    todos: {
      list: request('todos:list'),
      add: request('todos:add'),
      setDone: (id: string, done: boolean) => ask('todos:setDone', { id, done }),
      delete: request('todos:delete'),
      restore: request('todos:restore'),
      update: (id: string, text: string) => ask('todos:update', { id, text }),
      setDue: (id: string, date: string | null) => ask('todos:setDue', { id, date }),
      remind: request('todos:remind'),
      onChanged: signal('todos:changed'),
    },
    data: {
      getErrorReports: request('data:getErrorReports'),
      setErrorReports: request('data:setErrorReports'),
      export: request('settings:exportData'),
    },
    avatar: {
      pick: request('bot:pickAvatarImage'),
      image: request('bot:avatarImage'),
      onChanged: signal('avatar:changed'),
    },
    snap: {
      start: request('snap:start'),
      info: request('snap:info'),
      action: request('snap:action'),
      onShow: pushed('snap:show'),
      onAsk: pushed('snap:ask'),
    },
    palette: {
      hide: request('palette:hide'),
      search: request('palette:search'),
      action: request('palette:action'),
      onShow: signal('palette:show'),
      onOpenPage: pushed('palette:openPage'),
    },
    settings: {
      get: request('settings:get'),
      setDefaultLanguage: request('settings:setDefaultLanguage'),
      setMeetingLanguagePromptSkipped: request('settings:setMeetingLanguagePromptSkipped'),
      getDictation: request('settings:getDictation'),
      setDictation: request('settings:setDictation'),
      getUiLanguage: request('settings:getUiLanguage'),
      setUiLanguage: request('settings:setUiLanguage'),
      getAssistant: request('settings:getAssistant'),
      setAssistant: request('settings:setAssistant'),
      getWhoIsSpeaking: request('settings:getWhoIsSpeaking'),
      setWhoIsSpeaking: request('settings:setWhoIsSpeaking'),
      getRecordingConsent: request('settings:getRecordingConsent'),
      setRecordingConsent: request('settings:setRecordingConsent'),
    },
    consent: {
      info: request('consent:info'),
      decide: request('consent:decide'),
      endRecording: request('consent:endRecording'),
      onPayload: pushed('consent:payload'),
    },
    dictation: {
      trigger: request('dictation:trigger'),
      setInteractive: request('dictation:setInteractive'),
      state: request('dictation:state'),
      confirm: request('dictation:confirm'),
      cancel: request('dictation:cancel'),
      onState: pushed('dictation:stateChanged'),
    },
    history: {
      list: request('history:list'),
      retry: request('history:retry'),
      remove: request('history:remove'),
      restore: request('history:restore'),
      onChanged: signal('history:changed'),
    },
    wiki: {
      list: request('wiki:list'),
      listWikis: request('wiki:wikis'),
      create: request('wiki:create'),
      newPage: request('wiki:newPage'),
      writeBody: request('wiki:writeBody'),
      delete: request('wiki:delete'),
      getCaptureWiki: request('wiki:getCaptureWiki'),
      setCaptureWiki: (wiki: string) => ask('wiki:setCaptureWiki', { wiki }),
      read: request('wiki:read'),
      asset: request('wiki:asset'),
      search: request('wiki:search'),
      openFile: request('wiki:openFile'),
      rename: request('wiki:rename'),
      move: request('wiki:move'),
      setFrontmatter: request('wiki:setFrontmatter'),
      setTags: request('wiki:setTags'),
      backlinks: request('wiki:backlinks'),
      unlinkedMentions: request('wiki:unlinkedMentions'),
      linkMention: request('wiki:linkMention'),
      linkMentions: request('wiki:linkMentions'),
      entities: request('wiki:entities'),
      graph: request('wiki:graph'),
      journalDay: request('wiki:journalDay'),
      semanticStatus: request('wiki:semanticStatus'),
      setSemantic: request('wiki:setSemantic'),
      onChanged: signal('wiki:changed'),
      onSemanticStatus: pushed('wiki:semantic-status'),
      evalRetrieval: request('wiki:evalRetrieval'),
      ingest: request('wiki:ingest'),
      onIngestProgress: pushed('wiki:ingest-progress'),
      aiSessions: request('ai:sessions'),
      pickClaudeExport: request('ai:pickExport'),
      importAiSession: request('ai:importSession'),
      pathForFile: (file: File) => transport.pathForFile(file),
    },
    agents: {
      list: request('agents:list'),
    },
    clipboard: {
      write: request('clipboard:write'),
    },
    google: {
      action: request('google:action'),
      status: request('google:status'),
      proxy: request('google:proxy'),
      setProxy: request('google:setProxy'),
    },
    team: {
      get: request('team:get'),
      create: (name: string, autoJoinDomain?: string) => ask('team:create', { name, autoJoinDomain }),
      join: request('team:join'),
      peek: request('team:peek'),
      revokeInvite: request('team:revokeInvite'),
      members: (q: string, offset: number) => ask('team:members', { q, offset }),
      update: request('team:update'),
      invite: request('team:invite'),
      setRole: (userId: string, role: string) => ask('team:setRole', { userId, role }),
      remove: request('team:remove'),
      leave: request('team:leave'),
      onJoinLink: pushed('team:join-link'),
    },
    win: {
      /** Tells the core that the page of the main window is listening for events. */
      ready: () => transport.tell('renderer-ready'),
      focusMain: request('win:focusMain'),
      restartDaemon: request('daemon:restart'),
      openMeeting: request('win:openMeeting'),
      hidePopover: request('win:hidePopover'),
      setPopoverHeight: request('win:setPopoverHeight'),
      openHandoff: request('win:openHandoff'),
      onOpenChat: signal('open-chat'),
      onChatPreset: (listener: (text: string) => void) =>
        transport.listen('chat-preset', (text) =>
          listener(text === undefined || text === null ? '' : String(text)),
        ),
      onOpenMeeting: pushed('open-meeting'),
      onOpenMeetingShare: pushed('open-meeting-share'),
      onOpenHandoff: pushed('open-handoff'),
      onRecordingNotice: pushed('recording:notice'),
      onPermissionNudge: pushed('permissions:nudge'),
    },
    shortcuts: {
      heldByOthers: request('shortcuts:heldByOthers'),
    },
    dialog: {
      pickFiles: request('dialog:pickFiles'),
    },
    notes: {
      getOffer: request('notes:getOffer'),
      setOffer: request('notes:setOffer'),
      plan: request('notes:plan'),
      dismiss: request('notes:dismiss'),
      send: request('notes:send'),
      cancel: request('notes:cancel'),
      pending: request('notes:pending'),
      onQueued: pushed('notes:queued'),
      onCancelled: pushed('notes:cancelled'),
      onSent: pushed('notes:sent'),
    },
    share: {
      status: (sourceKey: string) => ask('share:status', { sourceKey }),
      list: request('share:list'),
      goneWith: (target: ShareTarget) => ask('share:goneWith', { target }),
      send: (target: ShareTarget, recipients: string[], options: ShareOptions = {}) =>
        ask('share:send', { target, recipients, options }),
      update: (target: ShareTarget) => ask('share:update', { target }),
      resend: (id: string, email: string) => ask('share:resend', { id, email }),
      removeRecipient: (id: string, email: string) => ask('share:removeRecipient', { id, email }),
      revoke: (id: string) => ask('share:revoke', { id }),
      senderName: request('share:senderName'),
      people: (q: string) => ask('share:people', { q }),
      getDiscoverable: request('share:getDiscoverable'),
      setDiscoverable: (on: boolean) => ask('share:setDiscoverable', { on }),
      pull: request('share:pull'),
      copy: (relPath: string, toWiki: string) => ask('share:copy', { relPath, toWiki }),
      onChanged: signal('share:changed'),
      onOpenShared: signal('open-shared'),
    },
    account: {
      login: request('account:login'),
      logout: request('account:logout'),
      deleteAccount: request('account:delete'),
      syncKeyStatus: request('account:syncKeyStatus'),
      takeSwitchNotice: request('account:takeSwitchNotice'),
      onPhase: pushed('account:phase'),
      onWaits: pushed('account:waits'),
      onConnectionsChanged: signal('connections-changed'),
    },
    heartbeat: {
      get: request('heartbeat:get'),
      set: request('heartbeat:set'),
    },
    onboarding: {
      complete: request('onboarding:complete'),
      isNeededAgain: request('onboarding:isNeededAgain'),
    },
    permissions: {
      status: request('permissions:status'),
      auxStatus: request('permissions:auxStatus'),
      accessibilityStatus: request('permissions:accessibilityStatus'),
      requestMic: request('permissions:requestMic'),
      requestScreen: request('permissions:requestScreen'),
      requestSystemAudio: request('permissions:requestSystemAudio'),
      requestAccessibility: request('permissions:requestAccessibility'),
      requestInputMonitoring: request('permissions:requestInputMonitoring'),
      requestAutomation: request('permissions:requestAutomation'),
      openPane: request('permissions:openPane'),
    },
    banner: {
      info: request('banner:info'),
      openChat: request('banner:openChat'),
      openNotes: request('banner:openNotes'),
      start: request('banner:start'),
      dismiss: request('banner:dismiss'),
      expire: request('banner:expire'),
      onPayload: pushed('banner:payload'),
    },
  }
}

export type Ombrel = ReturnType<typeof createBridge>
