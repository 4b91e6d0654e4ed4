import type { ComponentType } from 'react'
import { createRoot } from 'react-dom/client'
import { ErrorBoundary } from '../app/error-boundary.tsx'
import { leaveKeysToInputMethod } from '../ui/behaviour/input-method.ts'
import { keepFocus } from '../ui/behaviour/keep-focus.ts'
import { ignoreStrayClicks } from '../ui/behaviour/stray-clicks.ts'
import { ignoreStrayDrops } from '../ui/behaviour/stray-drops.ts'
import type { Route } from './router.ts'

export function drawWindow({ label, compact }: Route, Screen: ComponentType): void {
  leaveKeysToInputMethod()
  keepFocus()
  ignoreStrayClicks()
  ignoreStrayDrops()
  // React would write each error to the console once more, beside the line of `ErrorBoundary`.
  createRoot(document.getElementById('root')!, { onCaughtError: () => {} }).render(
    <ErrorBoundary label={label} compact={compact}>
      <Screen />
    </ErrorBoundary>,
  )
}
