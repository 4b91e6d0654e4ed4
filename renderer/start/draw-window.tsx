import { type ComponentType, Suspense } from 'react'
import { createRoot } from 'react-dom/client'
import { ErrorBoundary } from '../app/error-boundary.tsx'
import { whenDrawn } from '../app/when-drawn.ts'
import { leaveKeysToInputMethod } from '../ui/behaviour/input-method.ts'
import { followLanguage } from './follow-language.ts'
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
