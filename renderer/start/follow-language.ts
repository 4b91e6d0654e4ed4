import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { whenDrawn } from '../app/when-drawn.ts'
import { ombrel } from '../ombrel.ts'
import { changeLanguage, languageNow } from '../ui/language.ts'

/** Shows the texts of this window in the user's language, and changes them when the user chooses another one. */
export function followLanguage(): void {
  const show = (language: InterfaceLanguage) => {
    document.documentElement.lang = language
    changeLanguage(language)
  }
  show(languageNow())
  ombrel.settings.onUiLanguageChanged(show)
  // The address is older than the page when a browser loads the page once more.
  whenDrawn(
    () =>
      void ombrel.settings.getUiLanguage().then(
        ({ effective }) => show(effective),
        () => {},
      ),
  )
}
