import { showSettings } from '../app/show-settings.ts'
import { useApp } from '../app/store.ts'

/** After the user has joined or left: the card tells how things stand. Whoever went on to another screen stays there. */
export function showTeamCard(): void {
  if (['admin', 'settings'].includes(useApp.getState().view)) showSettings('settings-team')
}
