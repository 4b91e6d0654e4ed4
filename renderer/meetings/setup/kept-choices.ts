// Remembers the languages that were chosen for one meeting as suggestions for the next.

import { recallText, rememberText } from '../../app/remembered.ts'

const EXTRAS_KEY = 'ombrel.setup.alsoSpoken'
const SUMMARY_KEY = 'ombrel.setup.summaryLanguage'

export const keptExtras = () => (recallText(EXTRAS_KEY) ?? '').split(',').filter(Boolean)
export const keptSummary = () => recallText(SUMMARY_KEY) ?? ''

export const keepExtras = (codes: string[]) => rememberText(EXTRAS_KEY, codes.join(','))
export const keepSummary = (choice: string) => rememberText(SUMMARY_KEY, choice)
