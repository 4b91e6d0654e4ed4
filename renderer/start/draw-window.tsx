import { type ComponentType, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { ErrorBoundary } from '../app/error-boundary.tsx'
import { whenDrawn } from '../app/when-drawn.ts'
import { ombrel } from '../ombrel.ts'
import { leaveKeysToInputMethod } from '../ui/behaviour/input-method.ts'
import { changeLanguage, languageNow } from '../ui/language.ts'
import type { Route } from './router.ts'

export function drawWindow({ label, compact }: Route, Screen: ComponentType): void {
  leaveKeysToInputMethod()
  followLanguage()
  // React would write each error to the console once more, beside the line of `ErrorBoundary`.
  createRoot(document.getElementById('root')!, { onCaughtError: () => {} }).render(
    <ErrorBoundary label={label} compact={compact}>
      <Suspense>
        <Screen />
      </Suspense>
    </ErrorBoundary>,
  )
  // The first drawing doesn't wait for this code, because nobody can click on anything before.
  whenDrawn(async () => {
    const { lookAfterInput } = await import('../ui/behaviour/look-after-input.ts')
    lookAfterInput()
  })
}

/** Shows the texts of this window in the user's language, and changes them when the user chooses another one. */
function followLanguage(): void {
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
