import { readSetting, tryChangeSettings } from '../foundation/settings.ts'
import { getPermissionsStatus } from '../foundation/system/permissions.ts'

const OWN_IDENTITY = 'ombrel'

/**
 * Returns whether to show the permissions screen once more. Earlier versions recorded with the permissions of another
 * application, so users who completed the onboarding then may still have to allow Ombrel itself.
 */
export async function needsOnboardingAgain(): Promise<boolean> {
  if (!readSetting('onboarded') || readSetting('permissionsIdentity') === OWN_IDENTITY) return false
  const { mic, screen } = await getPermissionsStatus()
  if (!mic || !screen) return false
  tryChangeSettings({ permissionsIdentity: OWN_IDENTITY })
  if (mic === 'granted' && screen === 'granted') return false
  console.log(
    "[permissions] capture grants are not Ombrel's own yet — showing the permissions screen once more",
  )
  return true
}
