import { desktop } from '../../platform/desktop.ts'

let isOurs = false

/** While a dictation records, Escape belongs to it in every application. The system may refuse. */
export function takeEscape(onPress: () => void): void {
  isOurs ||= desktop.shortcuts.register('Escape', onPress)
}

export function giveEscapeBack(): void {
  if (isOurs) desktop.shortcuts.unregister('Escape')
  isOurs = false
}
