/*
 * Lets a page read and change the setting for error reports. Switching it off also drops the
 * reports that are still queued.
 */
import type { DataRequests } from '../../../shared/contract/data.ts'
import { flag } from '../../../shared/untrusted.ts'
import { changeSettings, readSetting } from '../../foundation/settings.ts'
import { dropQueuedReports } from '../../gateway/error-reports.ts'
import type { HandlersOf } from './handlers.ts'

export const dataHandlers: HandlersOf<DataRequests> = {
  'data:getErrorReports': () => readSetting('errorReports'),
  'data:setErrorReports': async (on) => {
    changeSettings({ errorReports: flag(on) })
    // The answer waits until the queue is dropped, so a failure there reaches the page although
    // the setting has already changed.
    if (!flag(on)) await dropQueuedReports()
  },
}
