// Starts Ombrel. The order matters. Windows, requests and timers never wait for the local service; what needs it begins
// once it has been started.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { PALETTE_KEYS, RECORD_KEYS, SNAP_KEYS } from '../../shared/global-keys.ts'
import { checkWhoIsSignedIn } from '../account/change-account.ts'
import { startAgentChecks } from '../agents/agent-health.ts'
import { connectInstalledApps } from '../ai-apps/connect-installed.ts'
import { startSnapCapture } from '../capture/snap.ts'
import { closeDataFolder } from '../foundation/data-folder.ts'
import { installFileLogging } from '../foundation/log/file-log.ts'
import { setRunningWork } from '../foundation/running-work.ts'
import { readSetting } from '../foundation/settings.ts'
import { listenForKeys } from '../foundation/system/global-keys.ts'
import { watchScreenLock } from '../foundation/system/presence.ts'
import { flushQueuedReports } from '../gateway/error-reports.ts'
import { ensureGwsInHome } from '../google/gws-tool.ts'
import { resumeSetup } from '../google/setup/setup-actions.ts'
import { startCalendarNudge } from '../heartbeat/calendar-nudge.ts'
import { startHeartbeat } from '../heartbeat/heartbeat.ts'
import { startNight } from '../heartbeat/night/night.ts'
import { startQueueRunner } from '../heartbeat/queue-runner.ts'
import { startScheduleRunner } from '../heartbeat/schedule-runner.ts'
import { startWeeklyDigest } from '../heartbeat/weekly-digest.ts'
import { startPhoneImport } from '../phone/mailbox.ts'
import { startTodosSync } from '../phone/todo-sync.ts'
import { startLivePoll } from '../recording/start-polling.ts'
import { currentPages } from '../search/indexed-pages.ts'
import { startLocalSearch } from '../search/local-search.ts'
import { initSemanticOnStartup } from '../search/meaning/vector-index.ts'
import { openHelperStream } from '../service/audio-helper.ts'
import { callSkill } from '../service/skills.ts'
import { installAndStartService } from '../service/supervision/install-service.ts'
import { finishStartup, getStartupStatus } from '../service/supervision/startup-status.ts'
import { tellInterruptedNotes } from '../sharing/notes/outgoing-notes.ts'
import { startSharePull } from '../sharing/received/pull-shared.ts'
import { copyMissingSummaries } from '../summaries/afterwards/summary-on-page.ts'
import { resumePendingSummaries, rewriteShortSummaries } from '../summaries/catch-up.ts'
import { resumeInterruptedRun } from '../turns/agent-runs/resume-run.ts'
import { answerLeftMessages } from '../turns/messages/user-turn.ts'
import { liveWindowJustFocused, warmLiveWindow } from '../windows/live-window.ts'
import { createMainWindow, focusMainWindow, getMainWindow, mainPageReady } from '../windows/main-window.ts'
import { togglePaletteWindow } from '../windows/palette-window.ts'
import { isPopoverVisible } from '../windows/popover.ts'
import { pushToAll } from '../windows/push.ts'
import { takeBackInterruptedChanges } from '../workspaces/interrupted-changes.ts'
import { beginAfterOnboarding } from './after-onboarding.ts'
import { connectRooms } from './connect-rooms.ts'
import { broadcastConnectionsChanged } from './connections-changed.ts'
import { startDailyTidying } from './daily-tidying.ts'
import { handleDeepLink, handleParkedLink, isDeepLink, isTrayLaunch } from './deep-links.ts'
import { nudgeSpotlight, publishBundlePath, relocateToApplications } from './install-application.ts'
import { openData } from './open-data.ts'
import { quickRecord } from './quick-record.ts'
import { watchQuit } from './quit.ts'
import { guardNavigation } from './request-guard.ts'
import { registerRequests } from './requests/register.ts'
import { initAutoUpdater } from './updater.ts'

/** When no page has opened by this time, the rest begins without one. */
const FIRST_PAGE_MS = 1000
const WARM_LIVE_WINDOW_MS = 4000
const CATCH_UP_MS = 15_000
const WARM_SEARCH_MS = 5000
const WARM_SEARCH_AGAIN_MS = 4 * 60 * 60_000
const BACKFILL_MS = 20_000
/** The user may want to say first what becomes of a task that was interrupted. */
const RESUME_RUN_MS = 10_000
const WARM_CONVERTER_MS = 3 * 60_000
const CONVERTER_TIMEOUT_MS = 600_000

export async function start(): Promise<void> {
  closeDataFolder()
  installFileLogging()
  desktop.application.registerLinkScheme('ombrel')
  desktop.on('open-url', handleDeepLink)
  if (relocateToApplications()) return desktop.application.exit(0)
  if (!desktop.application.takeSingleInstanceLock()) return desktop.application.exit(0)
  openData()
  setRunningWork({ isAccountUnclear: true })
  desktop.on('second-instance', (commandLine) => {
    const link = commandLine.find(isDeepLink)
    if (link) handleDeepLink(link)
    else focusMainWindow()
  })
  desktop.on('all-windows-closed', () => {
    if (process.platform !== 'darwin') desktop.application.quit()
  })
  watchQuit()
  watchScreenLock()
  connectRooms()
  await desktop.application.whenReady()
  open()
}

function open(): void {
  showDevelopmentIcon()
  registerRequests()
  guardNavigation()
  desktop.dialogs.openParentWith(() => getMainWindow() ?? createMainWindow())
  const firstPage = Promise.withResolvers<void>()
  desktop.requests.onMessage('renderer-ready', (page) => {
    mainPageReady(page.window)
    firstPage.resolve()
  })
  if (!isTrayLaunch() && !getMainWindow()) createMainWindow()
  setTimeout(firstPage.resolve, isTrayLaunch() ? 0 : FIRST_PAGE_MS).unref()
  firstPage.promise.then(startTheRest)
  registerShortcuts()
  handleParkedLink()
  desktop.on('activate', () => {
    if (!isPopoverVisible() && !liveWindowJustFocused()) focusMainWindow()
  })
}

/**
 * Starts everything that no page waits for. This begins after the first page has opened, since one thread does all the
 * work of the core.
 */
function startTheRest(): void {
  void startLocalService().then(checkWhoIsSignedIn).then(startClock)
  beginAfterOnboarding()
  startLivePoll()
  initSemanticOnStartup(readSetting('semanticSearch').enabled)
  initAutoUpdater()
  void ensureGwsInHome()
  nudgeSpotlight()
  publishBundlePath()
  void startLocalSearch()
  setTimeout(warmSearch, WARM_SEARCH_MS).unref()
  setInterval(warmSearch, WARM_SEARCH_AGAIN_MS).unref()
  setTimeout(() => copyMissingSummaries().catch(logUnfinished), BACKFILL_MS).unref()
  startDailyTidying()
}

/**
 * Reads the Knowledge pages ahead of time. With thousands of them, the first search would take too long. The
 * index of words also learns here which pages were deleted, even if nobody searches for days.
 */
function warmSearch(): void {
  currentPages().catch((error) => console.warn('[search] the pages are left to the first search:', error))
}

async function startLocalService(): Promise<void> {
  try {
    await installAndStartService()
    finishStartup()
    runWithLocalService()
  } catch (error) {
    console.error('[bootstrap] error:', error)
    finishStartup(error)
  }
  pushToAll('startup-changed', getStartupStatus())
  broadcastConnectionsChanged()
}

/** Starts what needs the local service. */
function runWithLocalService(): void {
  openHelperStream()
  flushQueuedReports()
  startTodosSync()
  startPhoneImport()
  setTimeout(warmLiveWindow, WARM_LIVE_WINDOW_MS).unref()
  setTimeout(catchUpOnSummaries, CATCH_UP_MS).unref()
  setTimeout(warmConverter, WARM_CONVERTER_MS).unref()
  startAgentChecks()
}

/** Starts what happens by the clock. It doesn't need the local service, but it must be certain whose data is open. */
function startClock(): void {
  startScheduleRunner()
  startQueueRunner()
  startHeartbeat()
  startWeeklyDigest()
  startCalendarNudge()
  startNight()
  startSharePull()
  resumeSetup()
  connectInstalledApps().catch((error) => console.warn('[agents] not all applications are connected:', error))
  takeBackInterruptedChanges()
    .catch((error) => console.warn('[workspaces] interrupted changes were not taken back:', error))
    .then(() => setTimeout(resumeQuietly, RESUME_RUN_MS).unref())
  tellInterruptedNotes().catch((error) => console.warn('[share] interrupted notes were not told:', error))
}

function resumeQuietly(): void {
  const goOn = () =>
    answerLeftMessages().catch((error) =>
      console.warn('[bot] messages from before the start got no answer:', error),
    )
  resumeInterruptedRun(goOn).catch((error) =>
    console.warn('[bot] an interrupted run was not resumed:', error),
  )
}

/**
 * Starts the converter for documents ahead of time. Its first call may take minutes, too long for a document in a
 * meeting.
 */
function warmConverter(): void {
  callSkill('markitdown', 'status', {}, CONVERTER_TIMEOUT_MS).catch(() => {})
}

/** Writes the summaries that the last run of the application could not write. */
async function catchUpOnSummaries(): Promise<void> {
  await resumePendingSummaries().catch(logUnfinished)
  await rewriteShortSummaries().catch(logUnfinished)
}

function logUnfinished(error: unknown): void {
  console.warn('[finalize] earlier meetings are left to the next start:', error)
}

function registerShortcuts(): void {
  listenForKeys(RECORD_KEYS, { en: 'Start meeting notes', zh: '开始记录会议' }, quickRecord)
  listenForKeys(SNAP_KEYS, { en: 'Take a snap', zh: '截图' }, startSnapCapture)
  listenForKeys(PALETTE_KEYS, { en: 'Search or ask anything', zh: '搜索或提问' }, togglePaletteWindow)
}

function showDevelopmentIcon(): void {
  const icon = join(desktop.application.applicationFolder, 'build', 'icon.png')
  if (!desktop.application.isPackaged && existsSync(icon)) desktop.application.setDockIcon(icon)
}
