import { whenLabel } from '../../src/shared/dates/day-labels.ts'
import { showActionToast } from '../app/toast.tsx'
import { languageNow } from '../ui/language.ts'

const SET = {
  en: (when: string) => `Reminder set for ${when}`,
  zh: (when: string) => `提醒已设好：${when}`,
}

/** Tells the user when a new reminder will ring. */
export function tellReminderSet(at: number): void {
  const language = languageNow()
  showActionToast(SET[language](whenLabel(at, language)))
}
