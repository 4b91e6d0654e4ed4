import type { DataRequests } from '../../../shared/contract/data.ts'
import { flag } from '../../../shared/untrusted.ts'
import { getErrorReports, setErrorReports } from '../../foundation/settings.ts'
import { dropQueuedReports } from '../../gateway/error-reports.ts'
import type { HandlersOf } from './handlers.ts'

export const dataHandlers: HandlersOf<DataRequests> = {
  'data:getErrorReports': getErrorReports,
  'data:setErrorReports': async (on) => {
    setErrorReports(flag(on))
    if (!flag(on)) await dropQueuedReports()
  },
}
