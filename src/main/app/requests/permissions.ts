/*
 * Lets pages read the state of the system permissions, request them one by one, and open the
 * matching pane of the privacy settings. The states come in two requests: the main one, and one
 * that joins accessibility, input monitoring and automation in a single object.
 */
import type { PermissionRequests } from '../../../shared/contract/permissions.ts'
import {
  automationStatus,
  getAccessibilityStatus,
  getPermissionsStatus,
  inputMonitoringStatus,
  openPrivacyPane,
  type PrivacyPane,
  requestAccessibility,
  requestAutomation,
  requestInputMonitoring,
  requestMic,
  requestScreen,
  requestSystemAudio,
} from '../../foundation/system/permissions.ts'
import type { HandlersOf } from './handlers.ts'

/**
 * The keys are typed as unknown so that a page's value can be looked up unchecked. Names missing
 * here, and thus accessibility too, lead to the `Accessibility` pane, which `permissions:openPane`
 * falls back to.
 */
const PANES = new Map<unknown, PrivacyPane>([
  ['mic', 'Microphone'],
  ['screen', 'ScreenCapture'],
  // System audio has no pane of its own.
  ['audio', 'ScreenCapture'],
  ['input', 'ListenEvent'],
  ['automation', 'Automation'],
])

export const permissionHandlers: HandlersOf<PermissionRequests> = {
  'permissions:status': getPermissionsStatus,
  'permissions:auxStatus': async () => ({
    ...getAccessibilityStatus(),
    inputMonitoring: await inputMonitoringStatus(),
    automation: await automationStatus(),
  }),
  'permissions:accessibilityStatus': getAccessibilityStatus,
  'permissions:requestMic': requestMic,
  'permissions:requestScreen': requestScreen,
  'permissions:requestSystemAudio': requestSystemAudio,
  'permissions:requestAccessibility': requestAccessibility,
  'permissions:requestInputMonitoring': requestInputMonitoring,
  'permissions:requestAutomation': requestAutomation,
  'permissions:openPane': (pane) => openPrivacyPane(PANES.get(pane) ?? 'Accessibility'),
}
