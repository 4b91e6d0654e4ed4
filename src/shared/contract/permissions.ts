// What macOS allows Ombrel to do.

export interface AuxiliaryPermissions {
  accessibility: 'granted' | 'denied'
  inputMonitoring: 'granted' | 'denied' | 'undetermined'
  automation: 'granted' | 'denied' | 'undetermined' | 'not_running'
}

/** The permissions in the words that the assist helper prints. Those that it doesn't mention are absent. */
export interface CaptureGrants {
  mic?: string
  screen?: string
  audio?: string
}

export type PermissionsStatus = CaptureGrants &
  AuxiliaryPermissions & {
    /** What macOS shows in its questions and lists in place of Ombrel: “Terminal” if it was started there. */
    listedAs?: string
  }

export type PermissionPane = 'mic' | 'screen' | 'audio' | 'input' | 'automation' | 'ax'

export interface PermissionRequests {
  'permissions:status': () => PermissionsStatus
  'permissions:auxStatus': () => AuxiliaryPermissions
  'permissions:accessibilityStatus': () => { accessibility: 'granted' | 'denied' }
  'permissions:requestMic': () => CaptureGrants
  'permissions:requestScreen': () => CaptureGrants
  'permissions:requestSystemAudio': () => CaptureGrants
  'permissions:requestAccessibility': () => { accessibility: 'granted' | 'system_settings_opened' }
  'permissions:requestInputMonitoring': () => { inputMonitoring: AuxiliaryPermissions['inputMonitoring'] }
  'permissions:requestAutomation': () => { automation: AuxiliaryPermissions['automation'] }
  'permissions:openPane': (pane: PermissionPane) => void
}

export interface PermissionEvents {
  'permissions:nudge': [text: string]
}
