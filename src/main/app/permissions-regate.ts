import { getOnboarded, getPermissionsIdentity, setPermissionsIdentity } from '../foundation/settings.ts'
import { getPermissionsStatus } from '../foundation/system/permissions.ts'

const OWN_IDENTITY = 'ombrel'

/**
 * Earlier versions recorded under another application's permissions. Whoever was onboarded then sees the permissions
 * screen once more, unless Ombrel has its own by now.
 */
export async function needsPermissionsRegate(): Promise<boolean> {
  if (!getOnboarded() || getPermissionsIdentity() === OWN_IDENTITY) return false
  const { mic, screen } = await getPermissionsStatus()
  if (!mic || !screen) return false
  setPermissionsIdentity(OWN_IDENTITY)
  if (mic === 'granted' && screen === 'granted') return false
  console.log(
    "[permissions] capture grants are not Ombrel's own yet — showing the permissions screen once more",
  )
  return true
}
