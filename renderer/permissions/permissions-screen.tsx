// The onboarding: after the first sign-in, the user grants the macOS permissions that a meeting needs.

import { useState } from 'react'
import { useApp } from '../app/store.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { Button } from '../ui/button.tsx'
import { PermissionGuide } from './permission-guide.tsx'
import type { PermissionSummary } from './permission-summary.ts'
import { PermissionsPanel } from './permissions-panel.tsx'

export function PermissionsScreen() {
  const isOnboardingAgain = useApp((app) => app.isOnboardingAgain)
  const completeOnboarding = useApp((app) => app.completeOnboarding)
  const [summary, setSummary] = useState<PermissionSummary | null>(null)
  const isDone = summary?.activeStep === null

  function follow(next: PermissionSummary, isFirst: boolean) {
    setSummary(next)
    // If everything was already granted before, the screen closes at once. Otherwise the user leaves it with "Continue".
    if (isFirst && next.coreGranted) completeOnboarding()
  }

  return (
    <div className="drag-region grid h-full place-items-center overflow-y-auto bg-canvas p-8 max-sm:p-4">
      <div className="no-drag grid min-h-130 w-full max-w-250 animate-late overflow-hidden rounded-xl border border-line bg-surface shadow-card md:grid-cols-2">
        <section className="flex flex-col p-9 max-sm:p-6">
          <p className="flex items-center gap-2.5 text-sm text-muted">
            <BotAvatar size={26} />
            <span>
              Permissions
              {summary && ` · ${stepLabel(summary)}`}
            </span>
          </p>
          <h1 className="mt-6 text-2xl font-semibold text-balance text-ink">
            {isDone ? 'Ready for your first meeting' : 'Let Ombrel hear your meetings'}
          </h1>
          <p className="mt-2 mb-8 text-pretty text-muted">{explanation(isOnboardingAgain, isDone)}</p>
          <PermissionsPanel compact onState={follow} />
          <footer className="mt-auto flex items-center justify-between gap-4 pt-10">
            <p className="text-sm text-muted">{footnote(summary)}</p>
            <Button
              variant="primary"
              disabled={!summary?.requiredGranted}
              title={summary?.requiredGranted ? undefined : 'Allow the microphone and system audio first'}
              onClick={completeOnboarding}
            >
              Continue
            </Button>
          </footer>
        </section>
        <section className="hidden border-l border-line bg-canvas/40 p-9 md:block">
          <PermissionGuide summary={summary} />
        </section>
      </div>
    </div>
  )
}

function stepLabel({ activeStep, hasAudioPermission }: PermissionSummary): string {
  if (!activeStep) return 'done'
  const steps = hasAudioPermission ? ['mic', 'audio', 'ax', 'screen'] : ['mic', 'screen', 'ax']
  return `${steps.indexOf(activeStep) + 1} of ${steps.length}`
}

function explanation(isOnboardingAgain: boolean, isDone: boolean): string {
  if (isOnboardingAgain) {
    return 'Ombrel now asks for these under its own name. The “Ombrel-Assist” entries in System Settings are no longer used — allow “Ombrel” instead.'
  }
  if (isDone) return 'Ombrel offers to take notes when a call starts.'
  return 'No bots join your calls. Notes stay on this Mac.'
}

function footnote(summary: PermissionSummary | null): string {
  if (summary?.activeStep === null) return 'Change these anytime in Settings.'
  return summary?.requiredGranted ? 'You can record now.' : ''
}
