// The object `ombrel`, with which every page talks to the core. It names all requests and events, and contains no
// rules.

import type { ScheduleChange } from '../src/shared/contract/bot-schedules.ts'
import type { CalendarSource } from '../src/shared/contract/calendar.ts'
import type { EventName, PushedEvents } from '../src/shared/contract/events.ts'
import type { LiveActionFeedback, LiveActionSuggestion } from '../src/shared/contract/live-actions.ts'
import type { KnowledgeScope } from '../src/shared/contract/meetings.ts'
import type { Channel, Requests } from '../src/shared/contract/requests.ts'
import type { ShareOptions, ShareTarget } from '../src/shared/contract/share.ts'

/** How requests and events travel between a page and the core. */
export interface Transport {
  /**
   * The arguments travel as one array in the order of the call, so a method with a single object
   * sends an array with that object in it. Channel and answer are loosely typed here; the types of
   * the contract are put on by createBridge.
   */
  ask(channel: string, args: unknown[]): Promise<unknown>
  /**
   * Returns the function that ends this one subscription. The bridge hands it to the page
   * unchanged, so a transport must make it remove no listener but its own.
   */
  listen(channel: string, listener: (...payload: unknown[]) => void): () => void
  /** Sends a message that gets no answer. */
  tell(channel: string): void
  /** Returns the path on disk of a file that the page got from a drop or a file picker. */
  pathForFile(file: File): string
}

/**
 * Awaited removes the promise of a handler before a new one is put around the result. A handler
 * that returns text and one that returns a promise of text therefore both give the page a promise
 * of text.
 */
type Answer<C extends Channel> = Promise<Awaited<ReturnType<Requests[C]>>>
/**
 * The signature that a page sees: the parameters are those of the contract, but the answer is a
 * promise even where the contract gives a plain value.
 */
type Request<C extends Channel> = (...args: Parameters<Requests[C]>) => Answer<C>
/** The names of the requests in a family: "list" is one in "meetings", since there is the request "meetings:list". */
type NameIn<Family extends string> = Channel extends infer C
  ? C extends `${Family}:${infer Name}`
    ? Name
    : never
  : never

/**
 * Builds the groups of methods around one transport. Nothing is sent or subscribed while it runs;
 * that happens when a page calls a method. The group is a name for pages and need not be the
 * beginning of the channel: openWeb in tools asks "gateway:openWeb". A request or event that is
 * added to the contract needs a method here too, since the test of the bridge compares both sets
 * of channels.
 */
export function createBridge(transport: Transport) {
  // The one way from the methods to transport.ask. The rest parameter turns the arguments into the
  // array that the transport expects. The cast is not checked at run time, so the answer has the
  // promised type only if the handler keeps to the contract. A rejected promise reaches the page
  // as it is.
  const ask = <C extends Channel>(channel: C, ...args: Parameters<Requests[C]>) =>
    transport.ask(channel, args) as Answer<C>
  // Ties a channel to a function that can be called later. It serves requests whose name for pages
  // differs from their channel, or whose channel belongs to another family. For example,
  // request('gateway:openWeb') called with '/help' asks that channel with the array ['/help'].
  const request =
    <C extends Channel>(channel: C) =>
    (...args: Parameters<Requests[C]>) =>
      ask(channel, ...args)
  /** The requests of a family that are called as they are named, and pass on their arguments as they are. */
  const requests = <Family extends string, Name extends NameIn<Family>>(family: Family, ...names: Name[]) =>
    Object.fromEntries(names.map((name) => [name, request(`${family}:${name}` as Channel)])) as unknown as {
      /**
       * Object.fromEntries forgets which names it was given, so this type restores them. For the
       * family "daemon" and the name "status" it looks up "daemon:status" and gives the method the
       * signature of that request. As names must come from NameIn, a misspelt one fails the type
       * check.
       */
      [Each in Name]: Request<Extract<`${Family}:${Each}`, Channel>>
    }
  /** Subscribes to an event that has a payload. */
  const pushed =
    <E extends EventName>(event: E) =>
    (listener: (payload: PushedEvents[E][0]) => void) =>
      transport.listen(event, (payload) => listener(payload as PushedEvents[E][0]))
  /** Subscribes to an event that only says that something has changed. */
  const signal = (event: EventName) => (listener: () => void) => transport.listen(event, () => listener())

  // Within a group, the methods made by requests are spread first and the special ones follow. If
  // both had the same name, the later one would win without a word, so a request that needs its
  // arguments packed must not stay in the list of names.
  return {
    startup: {
      ...requests('startup', 'status'),
      onChanged: pushed('startup-changed'),
    },
    daemon: requests('daemon', 'status', 'identity'),
    update: {
      ...requests('update', 'state', 'relaunch'),
      onState: pushed('update:state'),
    },
    meetings: {
      ...requests(
        'meetings',
        'list',
        'get',
        'head',
        'setTitle',
        'delete',
        'setSummary',
        'ensureFinalize',
        'renameSpeaker',
        'openActions',
        'actionState',
        'actionPicks',
        'userName',
        'saveMinutes',
      ),
      // The handler takes one object, while the page passes plain values: search('rent') sends {
      // query: 'rent' }. Here and in the similar methods below, the names of the parameters become
      // the keys of the message, so renaming a parameter changes what is sent.
      search: (query: string) => ask('meetings:search', { query }),
      knowledgeScope: (id: string) => ask('meetings:knowledgeScope', { id }),
      // The scope stays an object of its own beside the id; its fields are not mixed into the
      // message.
      setKnowledgeScope: (id: string, scope: KnowledgeScope) =>
        ask('meetings:setKnowledgeScope', { id, scope }),
      // The id alone does not name the action: the key goes with it, here as in the two methods
      // that follow.
      addActionTodo: (id: string, key: string) => ask('meetings:addActionTodo', { id, key }),
      removeActionTodo: (id: string, key: string) => ask('meetings:removeActionTodo', { id, key }),
      // Sends the state that is wanted, not a request to flip it, so the page has to know the new
      // state and repeating a call sends the same message.
      setActionChecked: (id: string, key: string, checked: boolean) =>
        ask('meetings:setActionChecked', { id, key, checked }),
      onSummaryUpdated: pushed('meetings:summaryUpdated'),
    },
    recording: {
      ...requests(
        'recording',
        'start',
        'active',
        'starting',
        'stop',
        'keepGoing',
        'setLanguage',
        'saveNotes',
        'readNotes',
        'saveNoteImage',
        'noteImage',
        'attachDocs',
        'searchDocs',
        'wrapUpToChat',
      ),
      onUpdate: pushed('recording:update'),
      onInterim: pushed('recording:interim'),
      onAutoEnd: pushed('recording:autoEnd'),
      onNotesChanged: pushed('recording:notesChanged'),
    },
    screenText: {
      ...requests('screenText', 'state', 'set', 'allow', 'front'),
      onState: pushed('screenText:state'),
      sharing: request('live:sharing'),
      onSharing: pushed('live:sharing'),
    },
    speakers: requests('speakers', 'diagnose'),
    liveActions: {
      ...requests('liveActions', 'detect', 'run'),
      // The title may be left out. The key finalTitle is then still in the object, with the value
      // undefined.
      feedback: (feedback: LiveActionFeedback, s: LiveActionSuggestion, finalTitle?: string) =>
        ask('liveActions:feedback', { feedback, s, finalTitle }),
    },
    live: {
      ...requests('live', 'open', 'hide', 'close'),
      onLeave: pushed('live:leave'),
    },
    tools: {
      ...requests(
        'tools',
        'connections',
        'connectProviders',
        'connectionScopes',
        'expiredConnections',
        'disconnect',
        'skills',
        'disabledSkills',
        'setSkillEnabled',
        'saveCredential',
      ),
      usage: request('gateway:usage'),
      openWeb: request('gateway:openWeb'),
      connect: request('gateway:connect'),
    },
    assist: requests('assist', 'chat', 'openAgent'),
    bot: {
      ...requests(
        'bot',
        'send',
        'cancel',
        'clear',
        'running',
        'history',
        'images',
        'memories',
        'memoryRead',
        'memoryDelete',
        'memoriesTidied',
        'memoryRestore',
        'memoryProfile',
        'memoryRemember',
        'memoryUpdateBody',
        'about',
        'aboutRefresh',
        'schedules',
        'scheduleDelete',
        'scheduleRestore',
        'scheduleCreate',
        'scheduleRunNow',
        'scheduleOpenFolder',
        'logExchange',
        'mood',
        'openTerminal',
        'openUrl',
        'revealLog',
        'agents',
      ),
      onAgentsChanged: pushed('bot:agentsChanged'),
      onStatus: pushed('bot:status'),
      onDelta: pushed('bot:delta'),
      // Null is a value of its own here and is sent as such: feedback(5, null) sends { ts: 5,
      // feedback: null }. Leaving the argument out fails the type check.
      feedback: (ts: number, feedback: 'up' | 'down' | null) => ask('bot:feedback', { ts, feedback }),
      onDone: pushed('bot:done'),
      onRun: pushed('bot:run'),
      onEdited: pushed('bot:edited'),
      onMemoriesChanged: signal('bot:memoriesChanged'),
      onMemorySaved: pushed('bot:memorySaved'),
      // In spite of its name it does not flip anything by itself: the caller says whether the
      // schedule is to be enabled.
      scheduleToggle: (id: string, enabled: boolean) => ask('bot:scheduleToggle', { id, enabled }),
      // The changes travel under their own key, so none of their fields can overwrite the id that
      // says which schedule is meant.
      scheduleUpdate: (id: string, patch: ScheduleChange) => ask('bot:scheduleUpdate', { id, patch }),
      onSchedulesChanged: signal('bot:schedulesChanged'),
    },
    calendar: {
      ...requests('calendar', 'getSource', 'upcoming', 'refresh', 'calendars', 'setCalendars', 'record'),
      // Packs the source into an object, unlike setCalendars above, which passes on its arguments
      // as they come.
      setSource: (source: CalendarSource) => ask('calendar:setSource', { source }),
    },
    workspaces: requests(
      'workspaces',
      'list',
      'create',
      'update',
      'remove',
      'setCurrent',
      'pickFolder',
      'reveal',
      'undoRun',
      'redoRun',
      'runDiff',
      'adoptRun',
    ),
    vocab: requests('vocab', 'list', 'add', 'remove', 'restore'),
    habits: requests('habits', 'meetingDefaults'),
    home: requests('home', 'captureStats'),
    todos: {
      ...requests('todos', 'list', 'add', 'delete', 'restore', 'remind'),
      // The second argument is the new state, so a to-do is opened again with setDone(id, false).
      setDone: (id: string, done: boolean) => ask('todos:setDone', { id, done }),
      update: (id: string, text: string) => ask('todos:update', { id, text }),
      // The date is text, such as '2020-12-01', and not a Date. For a to-do without a date the
      // caller passes null: setDue('a', null) sends { id: 'a', date: null }.
      setDue: (id: string, date: string | null) => ask('todos:setDue', { id, date }),
      onChanged: signal('todos:changed'),
    },
    data: {
      ...requests('data', 'getErrorReports', 'setErrorReports'),
      export: request('settings:exportData'),
    },
    avatar: {
      pick: request('bot:pickAvatarImage'),
      image: request('bot:avatarImage'),
      onChanged: signal('avatar:changed'),
    },
    snap: {
      ...requests('snap', 'start', 'info', 'action'),
      onShow: pushed('snap:show'),
      onAsk: pushed('snap:ask'),
    },
    palette: {
      ...requests('palette', 'hide', 'search', 'action'),
      onShow: signal('palette:show'),
      onOpenPage: pushed('palette:openPage'),
    },
    settings: {
      ...requests(
        'settings',
        'get',
        'setDefaultLanguage',
        'setMeetingLanguagePromptSkipped',
        'getDictation',
        'setDictation',
        'getUiLanguage',
        'setUiLanguage',
        'getAssistant',
        'setAssistant',
        'getWhoIsSpeaking',
        'setWhoIsSpeaking',
        'getRecordingConsent',
        'setRecordingConsent',
      ),
      onUiLanguageChanged: pushed('settings:uiLanguageChanged'),
    },
    consent: {
      ...requests('consent', 'info', 'decide', 'endRecording'),
      onPayload: pushed('consent:payload'),
    },
    dictation: {
      ...requests('dictation', 'trigger', 'setInteractive', 'state', 'confirm', 'cancel'),
      onState: pushed('dictation:stateChanged'),
    },
    history: {
      ...requests('history', 'list', 'retry', 'remove', 'restore'),
      onChanged: signal('history:changed'),
    },
    wiki: {
      ...requests(
        'wiki',
        'list',
        'create',
        'newPage',
        'writeBody',
        'delete',
        'getCaptureWiki',
        'read',
        'asset',
        'search',
        'openFile',
        'rename',
        'move',
        'setFrontmatter',
        'setTags',
        'backlinks',
        'unlinkedMentions',
        'linkMention',
        'linkMentions',
        'entities',
        'graph',
        'journalDay',
        'semanticStatus',
        'setSemantic',
        'evalRetrieval',
        'ingest',
      ),
      listWikis: request('wiki:wikis'),
      // Stands apart from getCaptureWiki in the list above because its argument has to be packed:
      // setCaptureWiki('work') sends { wiki: 'work' }.
      setCaptureWiki: (wiki: string) => ask('wiki:setCaptureWiki', { wiki }),
      onChanged: signal('wiki:changed'),
      onSemanticStatus: pushed('wiki:semantic-status'),
      onIngestProgress: pushed('wiki:ingest-progress'),
      aiSessions: request('ai:sessions'),
      pickClaudeExport: request('ai:pickExport'),
      importAiSession: request('ai:importSession'),
      // Does not go through ask: it has no channel and returns the path at once instead of a
      // promise. The transport gets the File object itself, as the page received it.
      pathForFile: (file: File) => transport.pathForFile(file),
    },
    agents: requests('agents', 'list', 'connect', 'disconnect', 'leaveOut'),
    mcp: requests(
      'mcp',
      'list',
      'add',
      'update',
      'remove',
      'setEnabled',
      'test',
      'signIn',
      'signOut',
      'cancelSignIn',
    ),
    clipboard: requests('clipboard', 'write'),
    google: {
      ...requests(
        'google',
        'action',
        'status',
        'health',
        'verify',
        'pickClientSecret',
        'disconnect',
        'proxy',
        'setProxy',
        'setupSnapshot',
        'setupEmail',
        'setupServices',
      ),
      onSetupChanged: signal('google:setupChanged'),
    },
    team: {
      ...requests('team', 'get', 'join', 'peek', 'revokeInvite', 'update', 'invite', 'remove', 'leave'),
      // Without a domain, the message still has the key autoJoinDomain, with the value undefined.
      create: (name: string, autoJoinDomain?: string) => ask('team:create', { name, autoJoinDomain }),
      // The bridge remembers no position in the list, so a caller that wants further members
      // passes the next offset itself.
      members: (q: string, offset: number) => ask('team:members', { q, offset }),
      // The role is plain text for the type checker, so a misspelt role is not noticed before the
      // request is sent.
      setRole: (userId: string, role: string) => ask('team:setRole', { userId, role }),
      onJoinLink: pushed('team:join-link'),
    },
    win: {
      ...requests(
        'win',
        'focusMain',
        'openMeeting',
        'hidePopover',
        'setPopoverHeight',
        'openHandoff',
        'setChatShown',
      ),
      /** Tells the core that the page of the main window is listening for events. */
      ready: () => transport.tell('renderer-ready'),
      restartDaemon: request('daemon:restart'),
      onOpenChat: signal('open-chat'),
      // Cannot use pushed, which would hand on the payload as it came. This one promises text: a
      // missing or null payload becomes an empty text, and the number 7 becomes '7'. The
      // comparison names undefined and null, so that 0 and false are kept as '0' and 'false'.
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
    shortcuts: requests('shortcuts', 'heldByOthers'),
    dialog: requests('dialog', 'pickFiles'),
    notes: {
      ...requests('notes', 'getOffer', 'setOffer', 'plan', 'dismiss', 'send', 'cancel', 'pending'),
      onQueued: pushed('notes:queued'),
      onCancelled: pushed('notes:cancelled'),
      onSent: pushed('notes:sent'),
    },
    share: {
      ...requests('share', 'list', 'senderName', 'getDiscoverable', 'pull'),
      status: (sourceKey: string) => ask('share:status', { sourceKey }),
      goneWith: (target: ShareTarget) => ask('share:goneWith', { target }),
      // The default makes sure that the message has an options object: send(target, ['a']) sends
      // options as {}. It applies to a missing or undefined argument, and the types forbid null.
      send: (target: ShareTarget, recipients: string[], options: ShareOptions = {}) =>
        ask('share:send', { target, recipients, options }),
      // Sends the target alone. Recipients and options do not travel again, unlike in send.
      update: (target: ShareTarget) => ask('share:update', { target }),
      // Takes the id together with an address, as removeRecipient does, so that one recipient is
      // meant. The method revoke sends the id alone.
      resend: (id: string, email: string) => ask('share:resend', { id, email }),
      removeRecipient: (id: string, email: string) => ask('share:removeRecipient', { id, email }),
      revoke: (id: string) => ask('share:revoke', { id }),
      people: (q: string) => ask('share:people', { q }),
      // Sends { on: true } or { on: false }, while its counterpart getDiscoverable is in the list
      // above, as it needs no packing.
      setDiscoverable: (on: boolean) => ask('share:setDiscoverable', { on }),
      copy: (relPath: string, toWiki: string) => ask('share:copy', { relPath, toWiki }),
      onChanged: signal('share:changed'),
      onOpenShared: signal('open-shared'),
    },
    account: {
      ...requests('account', 'login', 'logout', 'syncKeyStatus', 'takeSwitchNotice', 'whoseWork'),
      deleteAccount: request('account:delete'),
      onPhase: pushed('account:phase'),
      onWaits: pushed('account:waits'),
      onConnectionsChanged: signal('connections-changed'),
    },
    heartbeat: requests('heartbeat', 'get', 'set'),
    onboarding: requests('onboarding', 'complete', 'isNeededAgain'),
    permissions: requests(
      'permissions',
      'status',
      'auxStatus',
      'accessibilityStatus',
      'requestMic',
      'requestScreen',
      'requestSystemAudio',
      'requestAccessibility',
      'requestInputMonitoring',
      'requestAutomation',
      'openPane',
    ),
    banner: {
      ...requests('banner', 'info', 'openChat', 'openNotes', 'start', 'dismiss', 'expire'),
      onPayload: pushed('banner:payload'),
    },
  }
}

/**
 * Derived from the function, so a method that is added above is known to the pages at once,
 * without a second declaration that could differ.
 */
export type Ombrel = ReturnType<typeof createBridge>
