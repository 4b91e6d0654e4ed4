import { showSettings } from '../app/show-settings.ts'
import { useApp } from '../app/store.ts'

/** Shows the card "Team" in the settings after the user has joined or left a team, unless they have opened another screen. */
export function showTeamCard(): void {
  if (['admin', 'settings'].includes(useApp.getState().view)) showSettings('settings-team')
}
