/**
 * Lets a page report onboarding as complete and ask whether it is needed again.
 */
export interface OnboardingRequests {
  'onboarding:complete': () => void
  'onboarding:isNeededAgain': () => boolean
}
