// Waits for what the local service needs before it can record.

import { realpathSync } from 'node:fs'
import { record } from '../../shared/untrusted.ts'
import { linkActiveSpace } from '../account/account-space.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { delay } from '../foundation/delay.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { waitForHelperStream } from '../service/audio-helper.ts'
import { checkLocalService, localServiceFetch } from '../service/local-service.ts'
import { waitForServiceStart } from '../service/service-start.ts'
import { tellWhyStartWaits } from './pending-start.ts'

const RUNTIME_POLL_MS = 2000
const RUNTIME_WAIT_MS = 360_000

const SETTING_UP = {
  en: 'Setting up the recorder — a one-time download of about 50 MB. Hang on…',
  zh: '正在安装录音程序——只需下载一次，约 50 MB。请稍等…',
}

/**
 * At its first start, the local service downloads its recorder. When that takes longer than the wait here, the request
 * to record is sent anyway, and fails with a reason.
 */
export async function waitForRecorderRuntime(): Promise<void> {
  if (!(await checkLocalService()).reachable) await waitForServiceStart()
  if (await isRuntimeReady()) return
  console.log('[recording] the recorder runtime is still being set up — waiting before start_session')
  tellWhyStartWaits(SETTING_UP[resolveUiLanguage()])
  const deadline = Date.now() + RUNTIME_WAIT_MS
  do await delay(RUNTIME_POLL_MS)
  while (!(await isRuntimeReady()) && Date.now() < deadline)
  tellWhyStartWaits()
}

async function isRuntimeReady(): Promise<boolean> {
  try {
    const response = await localServiceFetch('/health')
    return record(await response.json()).python_ready !== false
  } catch {
    // Only a clear "not ready" is worth waiting for.
    return true
  }
}

/**
 * As soon as it records, the local service asks this application to start the helper program that captures the sound.
 * The connection on which it asks must be open by then.
 */
export async function waitForAudioHelper(): Promise<void> {
  if (await waitForHelperStream()) return
  console.warn('[recording] launcher stream not open — the daemon may spawn the helper itself')
}

/**
 * The folders in the data folder are links to those of the account. The local service writes through them, so a broken
 * link would make the recording fail.
 */
export function ensureDataSpace(): void {
  try {
    realpathSync(dataPath('data'))
  } catch {
    console.warn('[recording] ~/.ombrel/data does not resolve — laying the account links again')
    linkActiveSpace()
  }
}
