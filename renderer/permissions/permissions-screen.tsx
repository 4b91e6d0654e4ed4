// The onboarding: after the first sign-in, the user grants the macOS permissions that a meeting needs.

import { useState } from 'react'
import { useApp } from '../app/store.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { takeFocus } from '../ui/behaviour/keep-focus.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { PermissionGuide } from './permission-guide.tsx'
import type { PermissionSummary } from './permission-summary.ts'
import { PermissionsPanel } from './permissions-panel.tsx'

const TEXTS = {
  en: {
    title: 'Permissions',
    done: 'done',
    // Both numbers count from 1, so `step(2, 4)` gives "2 of 4".
    step: (step: number, all: number) => `${step} of ${all}`,
    ready: 'Ready for your first meeting',
    allow: 'Let Ombrel hear your meetings',
    again:
      'Ombrel now asks for these under its own name. The “Ombrel-Assist” entries in System Settings are no longer used — allow “Ombrel” instead.',
    offers: 'Ombrel offers to take notes when a call starts.',
    promise:
      'No bots join your calls. Notes are stored on this Mac, and a language model reads them for the summary.',
    changeLater: 'Change these anytime in Settings.',
    canRecord: 'You can record now.',
    allowFirst: 'Allow the microphone and system audio first',
    continue: 'Continue',
  },
  zh: {
    title: '权限',
    done: '已完成',
    // Takes the same arguments in the same order as the English one, whose type `step` below
    // expects.
    step: (step: number, all: number) => `第 ${step} 步，共 ${all} 步`,
    ready: '可以开第一场会议了',
    allow: '让 Ombrel 听到你的会议',
    again:
      'Ombrel 现在用自己的名字申请这些权限。系统设置里的「Ombrel-Assist」已经不再使用——请改为允许「Ombrel」。',
    offers: '通话开始时，Ombrel 会问你要不要做笔记。',
    promise: '不会有机器人加入你的通话。笔记存在这台 Mac 上，写纪要时由语言模型读取。',
    changeLater: '以后随时可以在设置中更改。',
    canRecord: '现在就可以录音了。',
    allowFirst: '请先允许使用麦克风和系统声音',
    continue: '继续',
  },
}

/**
 * The panel does the watching and asking; this component only keeps the last summary it reported
 * and derives the title, the texts and the button from it. As long as there is no summary, for
 * instance because the core fails, the panel may already show its list, but the button stays
 * disabled.
 */
export function PermissionsScreen() {
  const texts = TEXTS[useLanguage()]
  const isOnboardingAgain = useApp((app) => app.isOnboardingAgain)
  const completeOnboarding = useApp((app) => app.completeOnboarding)
  const [summary, setSummary] = useState<PermissionSummary | null>(null)
  // Before the first report this compares `undefined` with null and is false, so the screen
  // doesn't claim to be ready too early. A loose comparison would.
  const isDone = summary?.activeStep === null

  // Closing at once depends on `coreGranted`, which leaves out the screen permission. With
  // microphone, audio and accessibility granted but the screen denied, the onboarding therefore
  // closes on the first report, although `activeStep` is still `screen`. Later reports have
  // `isFirst` false and only update the texts.
  function follow(next: PermissionSummary, isFirst: boolean) {
    setSummary(next)
    // If everything was already granted before, the screen closes at once. Otherwise the user leaves it with "Continue".
    if (isFirst && next.coreGranted) completeOnboarding()
  }

  // "Continue" needs only `requiredGranted`, so the user can leave without accessibility or the
  // shared screen. Once no step is left, the button also gets `takeFocus` as its ref.
  return (
    <div className="drag-region grid h-full place-items-center overflow-y-auto bg-canvas p-8 max-sm:p-4">
      <div className="no-drag grid min-h-130 w-full max-w-250 animate-late overflow-hidden rounded-xl border border-line bg-surface shadow-card md:grid-cols-2">
        <section className="flex flex-col p-9 max-sm:p-6">
          <p className="flex items-center gap-2.5 text-sm text-muted">
            <BotAvatar size={26} />
            <span>
              {texts.title}
              {summary && ` · ${step(summary, texts)}`}
            </span>
          </p>
          <h1 className="mt-6 text-2xl font-semibold text-balance text-ink">
            {isDone ? texts.ready : texts.allow}
          </h1>
          <p className="mt-2 mb-8 text-pretty text-muted">
            {isOnboardingAgain ? texts.again : isDone ? texts.offers : texts.promise}
          </p>
          <PermissionsPanel compact onState={follow} />
          <footer className="mt-auto flex items-center justify-between gap-4 pt-10">
            <p className="text-sm text-muted">
              {isDone ? texts.changeLater : summary?.requiredGranted && texts.canRecord}
            </p>
            <Button
              ref={isDone ? takeFocus : undefined}
              variant="primary"
              disabled={!summary?.requiredGranted}
              title={summary?.requiredGranted ? undefined : texts.allowFirst}
              onClick={completeOnboarding}
            >
              {texts.continue}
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

/**
 * The lists have to keep the order in which `summarizePermissions` picks the next step. On a macOS
 * without the audio permission, the screen comes second because the sound of calls depends on it:
 * `screen` is then "2 of 3", otherwise "4 of 4". A step missing from its list would show as 0,
 * since `indexOf` gives -1.
 */
function step({ activeStep, hasAudioPermission }: PermissionSummary, texts: typeof TEXTS.en): string {
  if (!activeStep) return texts.done
  const steps = hasAudioPermission ? ['mic', 'audio', 'ax', 'screen'] : ['mic', 'screen', 'ax']
  return texts.step(steps.indexOf(activeStep) + 1, steps.length)
}
