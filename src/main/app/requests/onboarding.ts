/*
 * Lets a page report that the onboarding is complete and ask whether it has to be shown again.
 */
import type { OnboardingRequests } from '../../../shared/contract/onboarding.ts'
import { completeOnboarding } from '../after-onboarding.ts'
import { needsOnboardingAgain } from '../repeat-onboarding.ts'
import type { HandlersOf } from './handlers.ts'

export const onboardingHandlers: HandlersOf<OnboardingRequests> = {
  'onboarding:complete': completeOnboarding,
  'onboarding:isNeededAgain': needsOnboardingAgain,
}
